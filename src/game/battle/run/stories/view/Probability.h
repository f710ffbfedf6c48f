#pragma once
#include "engine/core/Task.h"
#include "game/ui/view/UiKit.h"

// The text of a story on a black screen: the probability that civilisation ends, which drops from
// 92 % to 89 %. It disappears by itself.
class Probability final : public Component {
public:
    explicit Probability(Object& object);  // a story's text on a black screen
    void Start() override;

private:
    Task<> Show();
    void Fade(float from, float to, double seconds);

    const UiKit& ui;
    Rect& holder;  // contains the texts
    Label &title, &content;
};
