#pragma once
#include "engine/anim/Area.h"
#include "engine/core/Transform.h"

class Character;

// Where an attack comes from, and which way.
struct AttackOrigin {
    AttackOrigin(const Transform& transform)
        : position(transform.WorldPosition()), forward(transform.Forward()) {}
    AttackOrigin(glm::vec3 place, float yaw)  // in degrees
        : position(place), forward(std::sin(glm::radians(yaw)), 0, std::cos(glm::radians(yaw))) {}

    glm::vec3 position, forward;
};

// Ground that a blow covers.
struct PlacedHitArea {
    HitArea area;
    AttackOrigin from;
};

// Whom an attack reaches, and points around a fighter. The ground is flat: heights don't count,
// unless it says so. All but the two rear tests widen the area by the defender's body.
bool IsInCircle(const AttackOrigin& attacker, const Character& defender, float range);

// A box in front of the attacker that starts at its feet; `at` stands in for the defender's place.
bool IsInRectangle(float width, float height, const AttackOrigin& attacker,
                   const Character& defender);
bool IsInRectangle(float width, float height, const AttackOrigin& attacker,
                   const Character& defender, glm::vec3 at);

// A sector in front of the attacker, `angle` degrees wide. It opens upwards and downwards too.
bool IsInUmbrella(const AttackOrigin& attacker, const Character& defender, float angle,
                  float range);

// Whether the attacker stands in the defender's back: within 45 degrees to each side, enemies and
// the second test within 90.
bool IsInUmbrellaBack90(const Character& attacker, const Character& defender);
bool IsInUmbrellaBack180(const Character& attacker, const Character& defender);

bool InDistance(glm::vec3 way, float distance);

// The point at a distance on the way to another one, at the own height.
glm::vec3 GetPoint(glm::vec3 self, glm::vec3 target, float distance);

// The yaw that turns a thing's left side, where x is negative, towards the end.
float Position2Angle(glm::vec3 start, glm::vec3 end);
