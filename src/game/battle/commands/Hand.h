#pragma once
#include <glm/glm.hpp>
#include <vector>

#include "engine/core/Transform.h"

class App;
class Fighters;
class Character;
class Dangers;
class Player;

// Leads this peer's player in place of a finger on the stick, for developers and tests.
class Hand final : public Component {
public:
    static Hand& Of(const App& client);  // of its battle; made when first asked for
    explicit Hand(Object& object);
    void Update() override;

    glm::vec3 stick{0};    // held so
    bool isAlone = false;  // without a screen whose stick counts meanwhile: who stands strikes
    // By itself, while the stick is at rest: fights, wakes, chooses, goes on through doors.
    bool plays = false;
    bool isWatched = false;     // it leaves offers on the screen for a moment, and does not shop
    Ref<const Transform> host;  // whom it walks up to, until it is there

    // How well: which share of attacks it does not see coming, and of its time it walks about.
    float overlooks = 0, dawdles = 0;
    bool isNimble = false;  // a step breaks off what is left of a swing once it has struck

private:
    glm::vec3 Sidestep(const Player& me, const Dangers& dangers) const;
    glm::vec3 Way(Player& me);
    glm::vec3 Goal(const Player& me, const Dangers& dangers) const;
    bool Dawdles() const;
    void Choose(Player& me);

    Fighters& fighters;
    std::vector<glm::vec3> path;
    double struckAt = 0, offeredAt = 0;
    double landedAt = -1;  // its last blow
};
