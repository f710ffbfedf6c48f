#pragma once
#include "engine/core/App.h"

// Counts the fights against the boss that copies this player. Only counts those that the player has
// not seen in the list of fights yet. A service of the app.
class PvpService : public WeakRefTarget {
public:
    explicit PvpService(App& app) : app(app) {}

    void RefreshPvpRecordsUnreadCountAsync();
    Property<int> rxPvpRecordsUnreadCount;

private:
    Task<> FetchUnreadCount();

    App& app;
};
