#include "game/ranks/PvpService.h"

#include "game/account/Api.h"
#include "game/account/requests/RankedRequests.h"

void PvpService::RefreshPvpRecordsUnreadCountAsync() {
    if (!std::exchange(isRefreshing, true)) app.loop.Run(*this, Refresh());
}

Task<> PvpService::Refresh() {
    auto asking = app.Get<Api>().Ask<GetPvpRecordsUnreadCountRequest>();
    const Outcome<PvpRecordUnreadData> unread = co_await asking;
    isRefreshing = false;
    if (app.Get<Data>().me) rxPvpRecordsUnreadCount.Set(unread.data.count);
}
