#pragma once
#include "engine/screen/3d/Stage.h"
#include "engine/screen/3d/WarningZone.h"

class Enemy;
class ActiveHazard;
struct HitArea;

WarningZone MakeWarningZone(const HitArea& area);

// Marks the ground that an enemy is about to hit. The mark is completely filled at the moment of
// the hit.
class AttackTelegraph final : public Renderable {
public:
    AttackTelegraph(Object& object, const Enemy& enemy) : Renderable(object), enemy(enemy) {}
    void AddToFrame(VisibleObjects& frame) override;

private:
    const Enemy& enemy;
};

// Marks the ground that an enemy's hazard (a beam or dangerous area) is about to hit. Flying
// projectiles have no such mark.
class HazardTelegraph final : public Renderable {
public:
    HazardTelegraph(Object& object, const ActiveHazard& hazard)
        : Renderable(object), hazard(hazard) {}
    void AddToFrame(VisibleObjects& frame) override;

private:
    const ActiveHazard& hazard;
};
