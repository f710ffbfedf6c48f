#pragma once
#include "engine/core/Task.h"
#include "game/ui/view/UiKit.h"

// A text of the first story, above the black StoryScreen: the probability that civilisation ends,
// which falls. The text disappears by itself, the black screen stays.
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
