#pragma once
#include "engine/anim/Machine.h"
#include "game/battle/fighters/HitAreas.h"

class Enemy;
class ActiveHazard;
class Summon;

// Ground that will hurt, as players are shown it and bots see it: from the first frame of an
// enemy's wind-up, and on the way of what it has cast.
struct Threat {
    HitArea area;
    AttackOrigin from;
    float progress = 0;          // of the time until it hurts; above 1: seconds for which it has
    float secondsUntilHit = 0;   // in seconds
    std::uint32_t attackId = 0;  // whose it is: the same for all of one attack
    bool isPermanent = false;    // as long as the fight
};

std::uint32_t GetAttackId(const Enemy& enemy);

std::vector<Threat> ThreatsOf(const Enemy& enemy);
std::vector<Threat> ThreatsOf(const ActiveHazard& running);
std::vector<Threat> ThreatsOf(const Summon& summon);  // none of a player's
