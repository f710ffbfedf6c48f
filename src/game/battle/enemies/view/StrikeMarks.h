#pragma once
#include "engine/screen/stage/Stage.h"
#include "engine/screen/stage/Zone.h"

class Enemy;
class ActiveHazard;
struct HitArea;

WarningZone ZoneOf(const HitArea& area);

// The ground that an enemy is about to hurt, from the first frame of its wind-up. It is full when
// the blow falls.
class AttackTelegraph final : public Renderable {
public:
    AttackTelegraph(Object& object, const Enemy& enemy) : Renderable(object), enemy(enemy) {}
    void Show(StageFrame& frame) override;

private:
    const Enemy& enemy;
};

// The same for what it has cast.
class HazardTelegraph final : public Renderable {
public:
    HazardTelegraph(Object& object, const ActiveHazard& hazard)
        : Renderable(object), running(hazard) {}
    void Show(StageFrame& frame) override;

private:
    const ActiveHazard& running;
};
