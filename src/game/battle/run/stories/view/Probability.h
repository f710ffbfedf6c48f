#pragma once
#include "engine/core/Task.h"
#include "game/ui/view/UiKit.h"

// A black screen with a text of the first story: the probability that civilisation ends falls from
// 92 % to 89 %. The screen disappears by itself.
class Probability final : public Component {
public:
    explicit Probability(Object& object);
    void Start() override;

private:
    Task<> Show();
    void Fade(float from, float to, double seconds);

    const UiKit& ui;
    Rect& holder;
    Label &title, &content;
};
