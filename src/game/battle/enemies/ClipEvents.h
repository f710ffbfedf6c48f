#pragma once
#include "engine/core/Tokenizer.h"
#include "game/battle/fighters/HitAreas.h"

class Enemy;
struct ClipEvent;
struct Hazard;
struct Skill;

// Runs an event of an enemy's animation clip. Call it on each peer; most events only have an effect
// on the server. EnemyView handles sounds and effects.
void HandleClipEvent(Enemy& enemy, const ClipEvent& event);

// Returns whether the event "Damage SHAPE" uses this area of the skill. Without a shape it uses all
// of them.
bool MatchesShape(const HitArea& area, std::string_view shape);

struct PredictedHazardCast {  // the hazard that an event of an attack will cast
    // Null if the event casts none, or if the hazard or its start cannot be predicted.
    const Hazard* hazard = nullptr;
    std::vector<AttackOrigin> origins;  // where the hazards will start
};
PredictedHazardCast PredictHazardCast(const Enemy& enemy, const Skill& skill,
                                      const ClipEvent& event);

struct ClipEventContext {  // parameters of the functions that run clip events
    Enemy& enemy;
    const Skill& skill;  // the enemy's current attack
    Tokenizer& arguments;
};
