#pragma once
#include <memory>

#include "engine/core/ShippingBuild.h"
#include "game/data/StructUser.h"

struct MyAccount;

enum class LoadType { MAIN, BATTLE, LOGIN, WELCOME };

// The state of one peer. It lasts as long as the app.
class Data {
public:
    Data();
    ~Data();

    bool isProduction = IsShippingBuild();  // without what is for developers and tests

    LoadType nextScene = LoadType::MAIN;
    bool isFirstLaunch = true;
    bool isFirstLaunchMainScene = true;  // until it has shown its pop-ups; again after a log-out
    bool hasAcceptedPrivacyPolicy = false;
    bool forceUpdate = false;   // this version is too old for the game server
    bool inReview = false;      // by an app store: what costs money and the chat are hidden
    int welcomeSteps = 4;       // 3 on phones by vivo, which leave out the photo
    bool safeQuitFlag = false;  // the last battle was left by its own doors, so it brings rewards
    bool willRewardAsUnderBattleLimit = false;  // today's battles still bring rewards

    // The signed-in player. Each sign-in makes a new one; a log-out leaves none.
    std::shared_ptr<StructUser> me;
    // Whoever waits for an answer asks this when it comes: its player may have signed out.
    bool IsSignedIn(const std::weak_ptr<StructUser>& player) const {
        return me && me == player.lock();
    }

private:
    const std::unique_ptr<Property<MyAccount>> held;  // few files need to know its many fields

public:
    // Their account, the same record as the game server's. `me` is worked out from it. Both change
    // by the service Account alone.
    Property<MyAccount>& account;
};
