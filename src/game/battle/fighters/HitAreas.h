#pragma once
#include "engine/anim/HitArea.h"
#include "engine/core/Transform.h"

class Character;

struct AttackOrigin {
    AttackOrigin(const Transform& transform)
        : position(transform.WorldPosition()), forward(transform.Forward()) {}
    AttackOrigin(glm::vec3 position, float yaw)  // yaw in degrees
        : position(position),
          forward(std::sin(glm::radians(yaw)), 0, std::cos(glm::radians(yaw))) {}

    glm::vec3 position, forward;
};

// A hit area and its place in the room: `area` is relative to `origin`.
struct PlacedHitArea {
    HitArea area;
    AttackOrigin origin;
};

// Functions that test whether an attack reaches a defender, and calculate points around fighters.
// Heights are ignored, but angles are measured in three dimensions, so they depend on height
// differences. IsInCircle, IsInRectangle and IsInSector include the defender's body radius.
bool IsInCircle(const AttackOrigin& attacker, const Character& defender, float range);

// Tests a box that starts at the attacker and extends forwards. `defenderPosition` replaces the
// defender's position.
bool IsInRectangle(float width, float length, const AttackOrigin& attacker,
                   const Character& defender);
bool IsInRectangle(float width, float length, const AttackOrigin& attacker,
                   const Character& defender, glm::vec3 defenderPosition);

// Tests a sector in front of the attacker that is `angle` degrees wide.
bool IsInSector(const AttackOrigin& attacker, const Character& defender, float angle, float range);

// Returns whether the attacker is behind the defender. Players must be within 45 degrees to each
// side of the line straight behind the defender, attacking enemies within 90 degrees.
bool IsAttackerBehindDefender(const Character& attacker, const Character& defender);
// Returns whether the attacker is behind the defender, always allowing 90 degrees to each side.
bool IsAttackerInRearHalf(const Character& attacker, const Character& defender);

bool IsWithinDistance(glm::vec3 offset, float distance);

// Returns the point at a distance from `self` towards `target`, at the height of `self`. The point
// is nearer if `target` has another height.
glm::vec3 GetPointTowards(glm::vec3 self, glm::vec3 target, float distance);

// Returns the yaw in degrees at which an object at `start` faces `end`.
float GetYawFromTo(glm::vec3 start, glm::vec3 end);
