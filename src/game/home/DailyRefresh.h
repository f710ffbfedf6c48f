#pragma once
#include "engine/core/App.h"

// Reloads the account when a new game day begins. Only runs while the player is not in a battle.
class DailyRefresh : public Component {
public:
    using Component::Component;
    void Update() override;

private:
    Task<> ReloadAccount();

    bool isReloadingAccount = false;
};
