#pragma once
#include "engine/core/App.h"

// Counts the new fights of other players against the boss that copies this player. A service of the
// app.
class PvpService : public WeakRefTarget {
public:
    explicit PvpService(App& app) : app(app) {}

    void RefreshPvpRecordsUnreadCountAsync();
    Property<int> rxPvpRecordsUnreadCount;

private:
    Task<> FetchUnreadCount();

    App& app;
};
