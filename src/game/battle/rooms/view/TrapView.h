#pragma once
#include "engine/screen/stage/Stage.h"
#include "game/battle/rooms/Trap.h"

// What is seen and heard of a trap. Where a statue is about to breathe fire, the ground shows it.
class TrapView final : public Renderable {
public:
    explicit TrapView(Object& object);  // which has its Trap already
    void Start() override;
    void Show(StageFrame& frame) override;

private:
    void Breathe();
    void ShowProjectile(TrapProjectile& shot);

    Trap& trap;
};
