#include "game/battle/fighters/HitAreas.h"

#include <algorithm>

#include "game/battle/fighters/Character.h"

static constexpr float minSquaredDistance = 1e-10f;  // closer points count as identical

static float Square(float length) { return length * length; }

static float SquaredLength(glm::vec3 vector) { return Square(vector.x) + Square(vector.z); }

static glm::vec3 Normalized(glm::vec3 vector) {
    const float length = glm::length(vector);
    return length < 0.00001f ? glm::vec3(0) : vector / length;
}

static float AngleBetween(glm::vec3 a, glm::vec3 b) {
    return glm::degrees(std::acos(std::clamp(glm::dot(Normalized(a), Normalized(b)), -1.f, 1.f)));
}

bool IsWithinDistance(glm::vec3 offset, float distance) {
    return SquaredLength(offset) <= Square(distance);
}

bool IsInCircle(const AttackOrigin& attacker, const Character& defender, float range) {
    return IsWithinDistance(defender.transform.WorldPosition() - attacker.position,
                            defender.GetBodyRadius() + range);
}

bool IsInRectangle(float width, float length, const AttackOrigin& attacker,
                   const Character& defender) {
    return IsInRectangle(width, length, attacker, defender, defender.transform.WorldPosition());
}

bool IsInRectangle(float width, float length, const AttackOrigin& attacker,
                   const Character& defender, glm::vec3 defenderPosition) {
    const glm::vec3 forward = Normalized(attacker.forward * glm::vec3(1, 0, 1));
    const glm::vec3 offset = defenderPosition - (attacker.position + forward * (length / 2));
    const float sideDistance = std::abs(forward.z * offset.x - forward.x * offset.z) - width / 2;
    const float endDistance = std::abs(forward.x * offset.x + forward.z * offset.z) - length / 2;
    return Square(std::max(sideDistance, 0.f)) + Square(std::max(endDistance, 0.f)) <=
           Square(defender.GetBodyRadius());
}

bool IsInSector(const AttackOrigin& attacker, const Character& defender, float angle, float range) {
    const glm::vec3 offset = defender.transform.WorldPosition() - attacker.position;
    const float distance = glm::length(offset), radius = defender.GetBodyRadius();
    if (Square(distance) < minSquaredDistance) return true;
    if (!IsWithinDistance(offset, radius + range)) return false;
    if (distance <= radius) return true;
    const float bodyAngle = glm::degrees(std::asin(radius / distance));
    return AngleBetween(offset, attacker.forward) < angle / 2 + bodyAngle;
}

static bool IsBehind(const Character& attacker, const Character& defender, float angle) {
    const glm::vec3 offset =
        attacker.transform.WorldPosition() - defender.transform.WorldPosition();
    if (glm::dot(offset, offset) < minSquaredDistance) return true;
    return AngleBetween(offset, defender.transform.Forward() * glm::vec3(-1, 1, -1)) < angle;
}

bool IsAttackerBehindDefender(const Character& attacker, const Character& defender) {
    return IsBehind(attacker, defender, attacker.IsPlayer() ? 45 : 90);
}

bool IsAttackerInRearHalf(const Character& attacker, const Character& defender) {
    return IsBehind(attacker, defender, 90);
}

glm::vec3 GetPointTowards(glm::vec3 self, glm::vec3 target, float distance) {
    const glm::vec3 offset = target - self;
    const float length = glm::length(offset);
    return length > 0 ? self + offset * glm::vec3(1, 0, 1) * (distance / length) : self;
}

float GetYawFromTo(glm::vec3 start, glm::vec3 end) {
    return glm::degrees(std::atan2(end.x - start.x, end.z - start.z));
}
