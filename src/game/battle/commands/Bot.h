#pragma once
#include <glm/glm.hpp>
#include <vector>

#include "engine/core/Transform.h"

class App;
class Fighters;
class ThreatMap;
class Player;

// Controls this client's player in place of the user's joystick, for developers and tests.
class Bot final : public Component {
public:
    static Bot& GetOrCreate(const App& client);  // each battle has a new bot
    explicit Bot(Object& object);
    void Update() override;

    glm::vec3 joystickOverride{0};  // stick position that replaces the user's; zero: not used
    // The client has no screen with a joystick, so the bot controls the player all the time.
    // Whenever the bot does not move the player, the player attacks.
    bool isHeadless = false;
    // The bot plays by itself while `joystickOverride` is zero: it fights, revives the companion,
    // picks treasures and goes through doors.
    bool isAutoPlaying = false;
    // If this is true, the bot waits for a moment before it picks a treasure, and takes nothing
    // from merchants and chests.
    bool isHumanWatching = false;
    // the NPC or chest to walk to; null when the player has arrived
    WeakRef<const Transform> walkTarget;

    // The next two make the bot play worse.
    float unnoticedAttackFraction = 0;
    float wanderTimeFraction = 0;  // for this part of the time it walks instead of attacking
    // after a melee hit it takes a step, which cancels the rest of the attack animation
    bool cancelsAttackAnimations = false;

private:
    glm::vec3 FindStepToCancelAttackAnimation(const Player& me, const ThreatMap& threats) const;
    glm::vec3 ChooseWalkDirection(Player& me);
    glm::vec3 ChooseWalkDestination(const Player& me, const ThreatMap& threats) const;
    bool IsWandering() const;
    void PickTreasures(Player& me);

    Fighters& fighters;
    std::vector<glm::vec3> path;
    double lastAttackAt = 0, treasuresOfferedAt = 0;
    double lastMeleeHitAt = -1;
};
