#pragma once
#include "engine/core/App.h"

// Counts the fights of other players against the boss that copies this player, as far as the player
// has not seen them yet. A service of the app.
class PvpService : public WeakRefTarget {
public:
    explicit PvpService(App& app) : app(app) {}

    void RefreshPvpRecordsUnreadCountAsync();
    Property<int> rxPvpRecordsUnreadCount;

private:
    Task<> FetchUnreadCount();

    App& app;
};
