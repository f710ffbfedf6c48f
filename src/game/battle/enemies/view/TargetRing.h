#pragma once
#include "engine/screen/3d/Stage.h"

class Player;

// Shows a ring around the feet of the enemy that this client's player will attack next.
class TargetRing final : public Renderable {
public:
    TargetRing(Object& object, const Player& me) : Renderable(object), me(me) {}
    void AddToFrame(VisibleObjects& frame) override;

private:
    const Player& me;
};
