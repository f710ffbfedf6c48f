#pragma once
#include <limits>
#include <optional>

#include "game/data/Data.h"
#include "game/home/Offers.h"
#include "game/home/view/MainScene.h"

// What players meet as home opens: what their last battle has brought, an offer, or the screen that
// the battle was started from. Nothing comes before they have seen where they are.
class Arrival : public Component {
public:
    Arrival(Object& object, MainScene& home);
    void Start() override;
    void Update() override;

private:
    Task<> Arrive();
    void FirstMain();
    void Reward();
    void TakeBreath();

    MainScene& home;
    Data& data;
    bool willOffer = false;
    double openAt = std::numeric_limits<double>::infinity();  // at the earliest
    std::optional<int> starSeen;  // the star dust that home has shown last
    double rewardBy = 0;  // what the last battle has brought comes until then, or not at all
};
