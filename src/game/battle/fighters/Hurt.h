#pragma once
#include "game/battle/fighters/AttackType.h"

class Character;

// Somebody strikes somebody.
struct HitInfo {
    Character& attacker;
    Character& defender;
    AttackType type{};
};

// Whether it would do anything: not to the dead, nor when the fight is over, nor to a player who
// was hit a moment ago.
bool CanHitDefender(const HitInfo& blow);

// For how many seconds a blade that has hit holds still.
double HitPauseOf(AttackType type);

// What it costs the defender, at least 1.
std::int32_t CalDamageNumber(const HitInfo& blow);

// What it does to the two besides: the defender is shaken and pushed, the attacker's blade stops
// for a moment. On each peer, once a blow.
void OnHitReaction(const HitInfo& blow);
