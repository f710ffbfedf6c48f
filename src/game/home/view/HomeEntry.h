#pragma once
#include <limits>
#include <optional>

#include "game/data/Data.h"
#include "game/home/Offers.h"
#include "game/home/view/MainScene.h"

// Opens what players see when they enter the home screen, such as the reward of their last battle,
// unseen items or an offer. Nothing opens before the loading screen can close.
class HomeEntry : public Component {
public:
    HomeEntry(Object& object, MainScene& mainScene);
    void Start() override;
    void Update() override;

private:
    Task<> Run();
    void FirstMain();  // prepares reward and offers when the home screen opens
    void Reward();
    void PostponePopups();

    MainScene& mainScene;
    Data& data;
    bool isOfferPending = false;
    double popupsAllowedAt = std::numeric_limits<double>::infinity();  // earliest next pop-up
    std::optional<int> lastShownStarDust;
    // Until this time, pop-ups wait for the reward of the last battle. 0: no reward is expected.
    double rewardWaitDeadline = 0;
};
