#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/anim/HitArea.h"

// What an actor can do and when: states that play clips, transitions between these states, and
// events at certain points of a clip that trigger game rules, effects and sounds. Contains no bones
// and no models.

struct ClipEvent {
    float progress = 0;             // point of the clip: 0 is its start, 1 its end
    std::string handler, argument;  // argument: the rest of the event's line in the file
};

struct TransitionCondition {
    int parameterIndex = 0;
    char comparisonOperator = '=';  // one of = ! > < ('!' means "not equal")
    float value = 1;

    bool IsConditionMet(float parameterValue) const;
};

struct StateTransition {
    int fromStateIndex = -1, toStateIndex = 0;  // from -1: from any state
    float fadeDuration = 0.12f;                 // seconds
    bool waitsForClipEnd = false;
    std::vector<TransitionCondition> conditions;
};

struct State {
    std::string name;
    std::string clip;
    // The model's clip is stretched to this duration in seconds, because game rules depend on it.
    float duration = 1;
    bool loops = false;
    int speedParameterIndex = -1;       // parameter that multiplies the clip's speed; -1: none
    std::vector<ClipEvent> clipEvents;  // ordered by progress
};

// A point from which projectiles and beams leave the actor. It is fixed to the body and not to a
// bone, because servers do not know the bones' poses. If several muzzles have the same name, an
// enemy fires one projectile from each.
struct ProjectileMuzzle {
    std::string name;
    float x = 0, y = 0, z = 0, yaw = 0;  // position and direction relative to the actor
};

struct HazardSound {
    std::string name;
    float delay = 0;  // seconds after the hazard starts
};

// Something that an attack casts and that then hits players by itself, such as a beam, a projectile
// or a burning area: where it starts, which areas it hits, when, and how often.
struct Hazard {
    enum HazardOrigin { Caster, Target, RandomCells, World };

    std::string name;
    HazardOrigin origin = Caster;
    std::string muzzle;                 // the caster's muzzle from which it starts
    bool endsWithAttack = false;        // it also moves with the caster until then
    bool isBlockedByObstacles = false;  // true: a beam that ends at the first wall or player
    bool pointsAtTarget = false;
    float forwardOffset = 0;  // how far ahead of the caster or its muzzle the hazard starts
    std::vector<HitArea> hitAreas;
    // Seconds after the cast. Between the first and the last time the hazard hits once per
    // interval. If the interval is 0, it hits in each frame.
    float firstHitTime = 0, hitInterval = 0, lastHitTime = 0;
    float moveDistance = 0, moveDuration = 0;  // moves this far forward in `moveDuration` seconds
    float moveBackStartTime = 0;  // seconds after the cast; 0: the hazard never moves back
    std::vector<HazardSound> sounds;
    std::string effect;     // visual effect while the hazard is active; default: the hazard's name
    std::string hitEffect;  // visual effect on the hazard's area, from `firstHitTime` on
    bool isProjectile = false;  // the hazard ends at the first player or obstacle in its way
    float homingDegreesPerFrame = 0;
    int maxCellsFromTarget = 0;  // only for the origin RandomCells: distance in cells
    int randomCellCount = 1;     // only for the origin RandomCells
    std::string buff;
    float buffStrengthFactor = 0;  // strength of the buff, as a factor of the caster's attack value
    bool dealsNoDamage = false;
};

// One kind of attack: a wind-up followed by a strike. Each of the two has a state with a clip.
struct Skill {
    std::string name;
    float preAttackTime = 1;  // seconds of the wind-up at attack speed 1
    float attackTime = 1;     // seconds of the strike at attack speed 1
    // Maximum distance from the target at which the actor starts this attack. Empty: any distance.
    // A boss that cannot get closer ignores this limit.
    std::optional<float> skillRange;
    float dashDistance = 0;  // length of the skill's dash or leap
    std::vector<HitArea> hitAreas;
    std::optional<HitArea> dashHitArea;    // area around a dashing actor in which it hits players
    std::vector<std::string> hazardNames;  // a Cast event without a name casts one of them
    float speedRotate = 0;  // max degrees per frame that the actor turns during the strike
    std::string nextSkill;  // name of the skill that always follows this one
    int maxInterval = 1;    // if possible, this many other skills are used before this one again
    bool isOpeningSkill = false;
    bool canBeSelectedDirectly = true;  // false: used only as the `nextSkill` of another one
    bool needsTargetInArea = false;
    bool lowersShield = false;
};

struct StateMachine {  // shared by all actors of the same kind
    struct AnimationParameter {
        std::string name;
        float initialValue = 0;
        bool isTrigger = false;  // true: back to 0 as soon as transitions were checked
    };
    std::vector<AnimationParameter> parameters;
    std::vector<State> states;  // the first one is the initial state
    std::vector<StateTransition> transitions;
    std::vector<ProjectileMuzzle> muzzles;
    std::vector<Skill> skills;
    float restTime = 0;  // seconds between two attacks at attack speed 1
    bool isInterruptedByHits = false;
    // True: the actor turns neither toward its target before an attack, nor toward attackers.
    bool keepsHeading = false;
    // True: a shield blocks melee hits from the front, except during skills with `lowersShield`.
    bool hasShield = false;
    float radius = 0.5f, height = 1.6f;  // of the actor's body, before scaling
    // Scales the body, the model, the muzzles and the range of a player's weapon, but no HitArea.
    float scale = 1;

    int FindParameterIndex(std::string_view name) const;  // -1 if there is no such parameter
    int FindStateIndex(std::string_view name) const;
};
