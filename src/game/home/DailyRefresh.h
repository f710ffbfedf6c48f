#pragma once
#include "engine/core/App.h"

// Reloads the account when a new game day begins.
class DailyRefresh : public Component {
public:
    using Component::Component;
    void Update() override;

private:
    Task<> ReloadAccount();

    bool isReloadingAccount = false;
};
