#include "game/ranks/RankChanges.h"

#include "game/data/StructMe.h"
#include "game/ranks/Duels.h"

void ApplyChange(const AccountState& account, const StartSeasonalRankMatchRequest&,
                 const SeasonalRankBossRsp&) {
    account.me.profile.star -= GetStarCostByBattleTimes(account.season.battle);
    ++account.season.battle;
}
