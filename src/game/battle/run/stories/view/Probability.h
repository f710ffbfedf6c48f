#pragma once
#include "engine/core/Task.h"
#include "game/kit/view/UiKit.h"

// What somebody counts while all is dark: how likely it is that nobody wakes any more. It has just
// become a little less so. It ends by itself.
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
