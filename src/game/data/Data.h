#pragma once
#include <memory>

#include "engine/core/ShippingBuild.h"
#include "game/data/StructUser.h"

struct MyAccount;

enum class LoadType { MAIN, BATTLE, LOGIN, WELCOME };  // scenes of the client

// Values that an app (a client or a server) keeps while its scenes change.
class Data {
public:
    Data();
    ~Data();

    // True in a production build, which has no features for developers and tests.
    bool isProduction = IsShippingBuild();

    LoadType nextScene = LoadType::MAIN;
    bool isFirstLaunch = true;  // true until the loading screen was shown
    // Signing out sets it to true again.
    bool isFirstLaunchMainScene = true;  // true until the home screen has shown its first popups
    bool hasAcceptedPrivacyPolicy = false;
    bool forceUpdate = false;  // the game server no longer accepts this version of the game
    bool inReview = false;  // an app store is reviewing this version: purchases and chat are hidden
    int welcomeStepCount = 4;  // profile setup steps; 3 on vivo phones, which skip the photo
    // False after a lost connection. The home screen then does not show the reward of the battle.
    bool safeQuitFlag = false;                  // whether the last battle has ended regularly
    bool willRewardAsUnderBattleLimit = false;  // today's battles still bring experience

    // Each sign-in creates a new object.
    std::shared_ptr<StructUser> me;  // the signed-in player; null if nobody is signed in
    // Returns whether this player is still signed in. Code that has waited for a response checks
    // this first, because the player may have signed out meanwhile.
    bool IsSignedIn(const std::weak_ptr<StructUser>& player) const {
        return me && me == player.lock();
    }

private:
    // A pointer, so that this header does not need to include the definition of MyAccount.
    const std::unique_ptr<Property<MyAccount>> accountStorage;

public:
    // The player's account, the same record as on the game server. `me` is derived from it. Only
    // the service Account changes either of them.
    Property<MyAccount>& account;
};
