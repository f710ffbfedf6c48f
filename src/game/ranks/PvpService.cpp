#include "game/ranks/PvpService.h"

#include "game/account/Api.h"

void PvpService::RefreshPvpRecordsUnreadCountAsync() {
    if (!std::exchange(isRefreshing, true)) app.loop.Run(*this, Refresh());
}

Task<> PvpService::Refresh() {
    Task<int> asking = app.Get<Api>().GetPvpRecordsUnreadCount();
    const int count = co_await asking;
    isRefreshing = false;
    if (app.Get<Data>().me) rxPvpRecordsUnreadCount.Set(count);
}
