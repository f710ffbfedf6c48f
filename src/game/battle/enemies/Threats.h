#pragma once
#include "engine/anim/StateMachine.h"
#include "game/battle/fighters/HitAreas.h"

class Enemy;
class ActiveHazard;
class Summon;

// An area that is being hit or is about to be hit. Bots avoid these areas, and most of them are
// marked on the ground. A moving hazard, such as a projectile, also threatens the path ahead of it.
struct Threat {
    HitArea area;
    AttackOrigin origin;  // `area` is relative to this position and direction
    float progress = 0;   // 0 when the warning starts, 1 at the hit, then 1 + seconds since the hit
    float secondsUntilHit = 0;
    std::uint32_t attackId = 0;  // the same for all areas of one attack
    bool lastsWholeFight = false;
};

std::uint32_t GetAttackId(const Enemy& enemy);

std::vector<Threat> GetThreats(const Enemy& enemy);
std::vector<Threat> GetThreats(const ActiveHazard& activeHazard);
std::vector<Threat> GetThreats(const Summon& summon);  // empty if a player owns the summon
