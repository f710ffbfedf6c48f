#include "game/battle/enemies/Reach.h"

#include <algorithm>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"

static glm::vec3 Turned(glm::vec3 way, float degrees) {
    return glm::angleAxis(glm::radians(degrees), glm::vec3(0, 1, 0)) * way;
}

bool Reaches(const Area& area, const Spot& from, const Character& defender) {
    const glm::vec3 aside(from.ahead.z, 0, -from.ahead.x);
    Spot spot = from;
    spot.place += aside * area.x + from.ahead * area.z;
    spot.ahead = Turned(from.ahead, area.turn);
    switch (area.kind) {
        case Area::Circle:
            return IsInCircle(spot, defender, area.size);
        case Area::Box:
            return IsInRectangle(area.across, area.size, spot, defender);
        case Area::Fan:
            return IsInUmbrella(spot, defender, area.across, area.size);
    }
    return false;
}

bool Hits(const Area& area, const Spot& from, const Character& defender) {
    static constexpr float margin = 0.2f;  // units
    const bool looksOn = defender.IsPlayer() && !defender.session.IsClient();
    return Reaches(looksOn ? area.Widened(-margin) : area, from, defender);
}
