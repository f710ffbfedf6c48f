#pragma once
#include "engine/core/Words.h"
#include "game/battle/enemies/Enemy.h"

// Does what a clip of an enemy calls, at the moments that the text of its machine gives. Servers
// play the clips too: they move the enemies and tell what is cast and shot, while each client tests
// the blows against its own player. What is only seen or heard, EnemyView does.
void RunClipCall(Enemy& enemy, const ClipEvent& event);

// Whether "Damage SHAPE" means this ground; without a shape it means all of the skill's.
bool IsMeant(const Area& area, std::string_view shape);

// What a call of an attack will cast, and from where. Nothing when it will be drawn or falls
// elsewhere.
struct ToBeCast {
    const Hazard* hazard = nullptr;
    std::vector<Spot> spots;
};
ToBeCast CastOf(const Enemy& enemy, const Skill& skill, const ClipEvent& event);

// What a call knows.
struct Moment {
    Enemy& enemy;
    const Skill& skill;
    Words& words;  // its arguments
};
