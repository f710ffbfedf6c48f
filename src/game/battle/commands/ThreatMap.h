#pragma once
#include <vector>

#include "game/battle/enemies/Threats.h"

class Player;

// The areas that attacks and traps hit or are about to hit, as far as players can see that on the
// screen.
class ThreatMap {
public:
    ThreatMap(const Player& me, float unnoticedAttackFraction);

    // Returns the direction in which the player has to escape. Returns zero if the player is not
    // threatened or finds no way out, and as long as there is enough time left: then the player can
    // still attack.
    glm::vec3 FindEscapeDirection() const;
    // Returns whether an attack hits a position within this time. `offset` is the position relative
    // to the player, in units.
    bool IsThreatened(glm::vec3 offset, float seconds) const;
    glm::vec3 SteerAroundPermanentThreats(glm::vec3 direction) const;

private:
    bool IsInThreatArea(Threat threat, glm::vec3 offset) const;
    bool IsWalkable(glm::vec3 offset) const;

    void AddThreats(const std::vector<Threat>& threats);

    const Player& me;
    const float unnoticedAttackFraction;
    std::vector<Threat> activeThreats;
};
