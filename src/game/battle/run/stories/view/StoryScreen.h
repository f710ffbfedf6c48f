#pragma once
#include "game/ui/view/UiKit.h"

// A black screen that hides the battle while a story changes the scenery.
class StoryScreen final : public Component {
public:
    explicit StoryScreen(Object& object);

    void Show(double seconds);
    void Hide(double seconds);

private:
    void Fade(float alpha, double seconds);

    Rect& rect;
    Loop::TweenId fadeTween = 0;
};
