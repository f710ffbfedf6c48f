#include "game/ranks/PvpService.h"

#include "game/account/Api.h"

PvpService::PvpService(App& app) : app(app) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { rxPvpRecordsUnreadCount.Set(0); });
}

void PvpService::RefreshPvpRecordsUnreadCountAsync() {
    if (!std::exchange(isRefreshing, true)) app.loop.Run(*this, Refresh());
}

Task<> PvpService::Refresh() {
    Task<int> asking = app.Get<Api>().GetPvpRecordsUnreadCount();
    const int count = co_await asking;
    isRefreshing = false;
    if (app.Get<Data>().me) rxPvpRecordsUnreadCount.Set(count);
}
