#pragma once
#include "engine/core/Loop.h"
#include "game/kit/view/UiKit.h"

// Between two rooms the sky closes over the picture, so that nobody sees it jump. The counters and
// the stick stay above it.
class RoomTransition final : public Component {
public:
    explicit RoomTransition(Object& object);

    void FadeOut();  // as the players leave
    void FadeIn();   // once they are in the next room

private:
    void Fade(float target, double seconds);

    Rect& rect;
    Image& sky;
    Loop::TweenId fadeTween = 0;
};
