#pragma once
#include "engine/core/App.h"

// Fights that others have had with the player's recorded boss. A service of the app.
class PvpService : public WeakRefTarget {
public:
    explicit PvpService(App& app) : app(app) {}

    void RefreshPvpRecordsUnreadCountAsync();
    Property<int> rxPvpRecordsUnreadCount;

private:
    Task<> Refresh();

    App& app;
};
