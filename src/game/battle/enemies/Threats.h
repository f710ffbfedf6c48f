#pragma once
#include "engine/anim/StateMachine.h"
#include "game/battle/fighters/HitAreas.h"

class Enemy;
class ActiveHazard;
class Summon;

// Players see a threat marked on the ground, and bots avoid it. It exists from the first frame of
// an enemy's wind-up, and along the path of moving hazards.
struct Threat {  // an area that is about to be hit
    HitArea area;
    AttackOrigin origin;  // `area` is relative to this position and direction
    float progress = 0;   // 0 when the warning starts, 1 at the hit, then 1 + seconds since the hit
    float secondsUntilHit = 0;
    std::uint32_t attackId = 0;    // the same for all areas of one attack
    bool lastsWholeFight = false;  // lasts until the end of the fight
};

std::uint32_t GetAttackId(const Enemy& enemy);

std::vector<Threat> GetThreats(const Enemy& enemy);
std::vector<Threat> GetThreats(const ActiveHazard& activeHazard);
std::vector<Threat> GetThreats(const Summon& summon);  // empty if a player owns the summon
