#include "game/battle/fighters/HitAreas.h"

#include <algorithm>

#include "game/battle/fighters/Character.h"

static constexpr float samePlace = 1e-10f;  // squared distance

static float Square(float length) { return length * length; }

static float Squared(glm::vec3 way) { return Square(way.x) + Square(way.z); }

static glm::vec3 Normalized(glm::vec3 way) {
    const float length = glm::length(way);
    return length < 0.00001f ? glm::vec3(0) : way / length;
}

static float AngleBetween(glm::vec3 a, glm::vec3 b) {
    return glm::degrees(std::acos(std::clamp(glm::dot(Normalized(a), Normalized(b)), -1.f, 1.f)));
}

bool InDistance(glm::vec3 way, float distance) { return Squared(way) <= Square(distance); }

bool IsInCircle(const AttackOrigin& attacker, const Character& defender, float range) {
    return InDistance(defender.transform.WorldPosition() - attacker.position,
                      defender.BodyRadius() + range);
}

bool IsInRectangle(float width, float height, const AttackOrigin& attacker,
                   const Character& defender) {
    return IsInRectangle(width, height, attacker, defender, defender.transform.WorldPosition());
}

bool IsInRectangle(float width, float height, const AttackOrigin& attacker,
                   const Character& defender, glm::vec3 at) {
    const glm::vec3 ahead = Normalized(attacker.forward * glm::vec3(1, 0, 1));
    const glm::vec3 way = at - (attacker.position + ahead * (height / 2));
    const float aside = std::abs(ahead.z * way.x - ahead.x * way.z) - width / 2;
    const float along = std::abs(ahead.x * way.x + ahead.z * way.z) - height / 2;
    return Square(std::max(aside, 0.f)) + Square(std::max(along, 0.f)) <=
           Square(defender.BodyRadius());
}

bool IsInUmbrella(const AttackOrigin& attacker, const Character& defender, float angle,
                  float range) {
    const glm::vec3 way = defender.transform.WorldPosition() - attacker.position;
    const float distance = glm::length(way), radius = defender.BodyRadius();
    if (Square(distance) < samePlace) return true;
    if (!InDistance(way, radius + range)) return false;
    if (distance <= radius) return true;
    const float bodySeenUnder = glm::degrees(std::asin(radius / distance));
    return AngleBetween(way, attacker.forward) < angle / 2 + bodySeenUnder;
}

static bool IsBehind(const Character& attacker, const Character& defender, float angle) {
    const glm::vec3 way = attacker.transform.WorldPosition() - defender.transform.WorldPosition();
    if (glm::dot(way, way) < samePlace) return true;
    return AngleBetween(way, defender.transform.Forward() * glm::vec3(-1, 1, -1)) < angle;
}

bool IsInUmbrellaBack90(const Character& attacker, const Character& defender) {
    return IsBehind(attacker, defender, attacker.IsPlayer() ? 45 : 90);
}

bool IsInUmbrellaBack180(const Character& attacker, const Character& defender) {
    return IsBehind(attacker, defender, 90);
}

glm::vec3 GetPoint(glm::vec3 self, glm::vec3 target, float distance) {
    const glm::vec3 way = target - self;
    const float length = glm::length(way);
    return length > 0 ? self + way * glm::vec3(1, 0, 1) * (distance / length) : self;
}

float Position2Angle(glm::vec3 start, glm::vec3 end) {
    return -glm::degrees(std::atan2(start.z - end.z, start.x - end.x));
}
