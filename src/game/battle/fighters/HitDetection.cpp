#include "game/battle/fighters/HitDetection.h"

#include <algorithm>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"

static glm::vec3 RotateYaw(glm::vec3 direction, float degrees) {
    return glm::angleAxis(glm::radians(degrees), glm::vec3(0, 1, 0)) * direction;
}

bool IsInHitArea(const HitArea& area, const AttackOrigin& origin, const Character& defender) {
    const glm::vec3 right(origin.forward.z, 0, -origin.forward.x);
    AttackOrigin areaOrigin = origin;
    areaOrigin.position += right * area.x + origin.forward * area.z;
    areaOrigin.forward = RotateYaw(origin.forward, area.yawDegrees);
    switch (area.kind) {
        case HitArea::Circle:
            return IsInCircle(areaOrigin, defender, area.radiusOrLength);
        case HitArea::Box:
            return IsInRectangle(area.widthOrAngle, area.radiusOrLength, areaOrigin, defender);
        case HitArea::Sector:
            return IsInSector(areaOrigin, defender, area.widthOrAngle, area.radiusOrLength);
    }
    return false;
}

bool IsSurelyHit(const HitArea& area, const AttackOrigin& origin, const Character& defender) {
    static constexpr float margin = 0.2f;
    const bool isCheckingRemotePlayer = defender.IsPlayer() && !defender.session.IsClient();
    return IsInHitArea(isCheckingRemotePlayer ? area.WidenedBy(-margin) : area, origin, defender);
}
