#pragma once
#include <glm/glm.hpp>
#include <vector>

#include "engine/core/Transform.h"

class App;
class Fighters;
class Character;
class ThreatMap;
class Player;

// Leads this peer's player in place of a finger on the stick, for developers and tests.
class Bot final : public Component {
public:
    static Bot& Of(const App& client);  // of its battle; made when first asked for
    explicit Bot(Object& object);
    void Update() override;

    glm::vec3 stickOverride{0};  // held so
    bool isHeadless = false;  // without a screen whose stick counts meanwhile: who stands strikes
    // By itself, while the stick is at rest: fights, wakes, chooses, goes on through doors.
    bool isAutoPlaying = false;
    bool hasSpectator = false;  // it leaves offers on the screen for a moment, and does not shop
    WeakRef<const Transform> walkTarget;  // whom it walks up to, until it is there

    // How well: which share of attacks it does not see coming, and of its time it walks about.
    float ignoredFraction = 0, wanderFraction = 0;
    bool cancelsSwings = false;  // a step breaks off what is left of a swing once it has struck

private:
    glm::vec3 FindCancelStep(const Player& me, const ThreatMap& dangers) const;
    glm::vec3 ChooseDirection(Player& me);
    glm::vec3 ChooseDestination(const Player& me, const ThreatMap& dangers) const;
    bool IsWandering() const;
    void PickTreasures(Player& me);

    Fighters& fighters;
    std::vector<glm::vec3> path;
    double lastAttackAt = 0, offeredAt = 0;
    double lastHitAt = -1;  // its last blow
};
