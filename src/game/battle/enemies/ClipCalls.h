#pragma once
#include "engine/core/Words.h"
#include "game/battle/enemies/Enemy.h"

// Does what a clip of an enemy calls, at the moments that the text of its machine gives. Servers
// play the clips too: they move the enemies and tell what is cast and shot, while each client tests
// the blows against its own player. What is only seen or heard, EnemyView does.
void HandleClipEvent(Enemy& enemy, const ClipEvent& event);

// Whether "Damage SHAPE" means this ground; without a shape it means all of the skill's.
bool MatchesShape(const HitArea& area, std::string_view shape);

// What a call of an attack will cast, and from where. Nothing when it will be drawn or falls
// elsewhere.
struct PredictedCast {
    const Hazard* hazard = nullptr;
    std::vector<AttackOrigin> spots;
};
PredictedCast PredictCast(const Enemy& enemy, const Skill& skill, const ClipEvent& event);

// What a call knows.
struct ClipEventContext {
    Enemy& enemy;
    const Skill& skill;
    Tokenizer& words;  // its arguments
};
