#pragma once
#include <limits>
#include <optional>

#include "game/data/Data.h"
#include "game/home/Offers.h"
#include "game/home/view/MainScene.h"

// What players meet as home opens: what their last battle has brought, an offer, or the screen that
// the battle was started from. Nothing comes before they have seen where they are.
class HomeEntry : public Component {
public:
    HomeEntry(Object& object, MainScene& home);
    void Start() override;
    void Update() override;

private:
    Task<> Run();
    void FirstMain();
    void Reward();
    void PostponePopups();

    MainScene& home;
    Data& data;
    bool isOfferPending = false;
    double popupsAllowedAt = std::numeric_limits<double>::infinity();  // at the earliest
    std::optional<int> lastShownStar;  // the star dust that home has shown last
    double rewardDeadline = 0;  // what the last battle has brought comes until then, or not at all
};
