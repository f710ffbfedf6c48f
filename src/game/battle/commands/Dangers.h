#pragma once
#include <vector>

#include "game/battle/enemies/Threats.h"

class Player;

// The ground that enemies hurt or are about to hurt, as marks on the screen show it to a player.
class Dangers {
public:
    explicit Dangers(const Player& me);

    // Where to go, once it is time to leave; zero until then.
    glm::vec3 WayOut() const;
    bool IsAt(glm::vec3 step, float soon) const;  // seen from the player, within so many seconds

private:
    bool IsGround(glm::vec3 step) const;

    const Player& me;
    std::vector<Threat> dangers;
};
