#include "game/home/DailyRefresh.h"

#include "engine/core/WallClock.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/MyAccount.h"
#include "game/ranks/SeasonalRankService.h"

void DailyRefresh::Update() {
    if (isReloadingAccount || !app.loop.clock.IsFirstFrameOfSecond()) return;
    // Phones wait for different times. Otherwise the game server would get thousands of requests at
    // the same moment. Longer delays would be noticed: the store still shows yesterday's offers.
    constexpr int maxDelay = 2;  // seconds
    const MyAccount& me = app.Get<Data>().account.Get();
    const std::int64_t dayEnd = TimeStampToEndOfDay(me.dream.timeStamp);
    if (app.Get<WallClock>().Now() >= dayEnd + me.profile.user % (maxDelay + 1))
        app.loop.Run(*this, ReloadAccount());
}

// Reloads the account on a new game day. If the account is still yesterday's afterwards, Update()
// calls this again after `retryDelay`: the phone's clock may be ahead of the server's, or the
// network may be down.
Task<> DailyRefresh::ReloadAccount() {
    constexpr double retryDelay = 60;
    isReloadingAccount = true;
    co_await app.Get<Account>().Reload();
    co_await Seconds(app.loop, retryDelay);
    isReloadingAccount = false;
}
