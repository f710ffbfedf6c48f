#pragma once
#include "engine/core/App.h"

// Asks for what a new game day has brought, when one begins while the player is at home.
class DailyRefresh : public Component {
public:
    using Component::Component;
    void Update() override;

private:
    Task<> ReloadAccount();

    bool isReloading = false;
};
