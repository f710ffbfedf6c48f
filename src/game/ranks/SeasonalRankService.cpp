#include "game/ranks/SeasonalRankService.h"

#include "game/account/Api.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/GameDay.h"

Task<bool> SeasonalRankService::LoadMySeasonalRank() {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    Task<Outcome<SeasonalRank>> asked = app.Get<Api>().LoadMySeasonalRank();
    const Outcome<SeasonalRank> told = co_await asked;
    if (!told || !data.IsSignedIn(player)) co_return false;
    SetMySeasonalRankInfo(told.data);
    co_return true;
}

void SeasonalRankService::SetMySeasonalRankInfo(const SeasonalRank& rank) {
    season.Set(rank.seasonTime);
    status.Set(rank.status);
}

int SeasonalRankService::SeasonLeftDays(std::int64_t now) const {
    return now < season.Get().start ? 0 : DiffDays(now, season.Get().end);
}
