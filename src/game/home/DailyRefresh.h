#pragma once
#include "engine/core/App.h"

// Only runs while the player is not in a battle.
class DailyRefresh : public Component {  // reloads the account when a new game day begins
public:
    using Component::Component;
    void Update() override;

private:
    Task<> ReloadAccount();

    bool isReloadingAccount = false;
};
