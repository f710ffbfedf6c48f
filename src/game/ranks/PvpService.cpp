#include "game/ranks/PvpService.h"

#include "game/account/Api.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/Data.h"

void PvpService::RefreshPvpRecordsUnreadCountAsync() { app.loop.Run(*this, FetchUnreadCount()); }

Task<> PvpService::FetchUnreadCount() {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const auto unread = co_await app.Get<Api>().Call<GetPvpRecordsUnreadCountRequest>();
    if (unread && data.IsSignedIn(player)) rxPvpRecordsUnreadCount.Set(unread.data.count);
}
