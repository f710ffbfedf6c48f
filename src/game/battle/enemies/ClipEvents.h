#pragma once
#include "engine/core/Tokenizer.h"
#include "game/battle/enemies/Enemy.h"

// Runs an event of an enemy's animation clip, at the time that its state machine defines. Servers
// play the clips, too: they move the enemies and decide what is cast and shot. Each client tests
// the hits on its own player. EnemyView handles sounds and effects.
void HandleClipEvent(Enemy& enemy, const ClipEvent& event);

// Returns whether the event "Damage SHAPE" uses this area of the skill. Without a shape it uses all
// of them.
bool MatchesShape(const HitArea& area, std::string_view shape);

// The hazard that an event of an attack will cast, and where. `hazard` is null if that is random or
// depends on the target.
struct PredictedHazardCast {
    const Hazard* hazard = nullptr;
    std::vector<AttackOrigin> origins;
};
PredictedHazardCast PredictHazardCast(const Enemy& enemy, const Skill& skill,
                                      const ClipEvent& event);

// Parameters of the functions that run clip events.
struct ClipEventContext {
    Enemy& enemy;
    const Skill& skill;
    Tokenizer& arguments;  // the event's arguments
};
