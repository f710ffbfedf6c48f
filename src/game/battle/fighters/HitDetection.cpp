#include "game/battle/fighters/HitDetection.h"

#include <algorithm>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"

static glm::vec3 Turned(glm::vec3 way, float degrees) {
    return glm::angleAxis(glm::radians(degrees), glm::vec3(0, 1, 0)) * way;
}

bool IsInHitArea(const HitArea& area, const AttackOrigin& from, const Character& defender) {
    const glm::vec3 aside(from.forward.z, 0, -from.forward.x);
    AttackOrigin spot = from;
    spot.position += aside * area.x + from.forward * area.z;
    spot.forward = Turned(from.forward, area.turn);
    switch (area.kind) {
        case HitArea::Circle:
            return IsInCircle(spot, defender, area.size);
        case HitArea::Box:
            return IsInRectangle(area.widthOrAngle, area.size, spot, defender);
        case HitArea::Fan:
            return IsInUmbrella(spot, defender, area.widthOrAngle, area.size);
    }
    return false;
}

bool IsSurelyHit(const HitArea& area, const AttackOrigin& from, const Character& defender) {
    static constexpr float margin = 0.2f;  // units
    const bool looksOn = defender.IsPlayer() && !defender.session.IsClient();
    return IsInHitArea(looksOn ? area.Widened(-margin) : area, from, defender);
}
