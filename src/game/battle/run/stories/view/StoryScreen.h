#pragma once
#include "game/ui/view/UiKit.h"

// A black screen that hides the battle while a story changes the scenery.
class StoryScreen final : public Component {
public:
    explicit StoryScreen(Object& object);  // hides the battle while the scenery changes

    void Show(double seconds);  // fades the black screen in within this time
    void Hide(double seconds);  // fades the black screen out within this time

private:
    void Fade(float alpha, double seconds);

    Rect& rect;
    Loop::TweenId fadeTween = 0;
};
