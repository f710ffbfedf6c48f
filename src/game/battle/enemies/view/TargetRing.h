#pragma once
#include "engine/screen/stage/Stage.h"

class Player;

// A ring around the feet of whom the own player will strike next.
class TargetRing final : public Renderable {
public:
    TargetRing(Object& object, const Player& me) : Renderable(object), me(me) {}
    void Show(StageFrame& frame) override;

private:
    const Player& me;
};
