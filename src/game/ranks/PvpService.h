#pragma once
#include "engine/core/App.h"

// Loads how many fights against the boss that copies this player are new since the player last
// opened the list of fights. A service of the app.
class PvpService : public WeakRefTarget {
public:
    explicit PvpService(App& app) : app(app) {}

    void RefreshPvpRecordsUnreadCountAsync();
    Property<int> rxPvpRecordsUnreadCount;

private:
    Task<> FetchUnreadCount();

    App& app;
};
