#pragma once
#include "game/account/Api.h"
#include "game/account/requests/NoticeRequests.h"

// Hears what happens to the signed-in player at the game server. One request always waits there.
class NoticeListener final : public Tracked {
public:
    explicit NoticeListener(App& app);

    Event<const Notice&> heard;

private:
    Task<> Follow();
    Task<> Listen();

    App& app;
    Api api;
    std::int64_t lastHeard = 0;
};
