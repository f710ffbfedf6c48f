#pragma once
#include "engine/core/Loop.h"
#include "game/ui/view/UiKit.h"

// Covers the battle with the colour of the sky while the players change rooms, so that they do not
// see the scene jump.
class RoomTransition final : public Component {
public:
    explicit RoomTransition(Object& object);

    void FadeOut();  // hides the battle when the players leave a room
    void FadeIn();   // shows the battle again when the players are in the next room

private:
    void Fade(float target, double seconds);

    Rect& rect;
    Image& sky;
    Loop::TweenId fadeTween = 0;
};
