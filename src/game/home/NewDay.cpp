#include "game/home/NewDay.h"

#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/data/GameDay.h"
#include "game/ranks/SeasonalRankService.h"

void NewDay::Update() {
    if (isAsking || !app.loop.clock.EverySecond()) return;
    const std::int64_t day = app.Get<Data>().account.Get().dream.timeStamp;
    if (app.Get<WorldTime>().Now() >= TimeStampToEndOfDay(day)) app.loop.Run(*this, Ask());
}

// The phone's clock may be ahead of the server's, and the network may be gone: then again later.
Task<> NewDay::Ask() {
    constexpr double pause = 60;
    isAsking = true;
    co_await app.Get<Account>().Renew();
    co_await Seconds(app.loop, pause);
    isAsking = false;
}
