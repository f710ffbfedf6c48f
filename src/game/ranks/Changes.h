#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/RankedRequests.h"

// What a ranked duel costs, from its beginning on.
void Book(const Ledger& account, const StartSeasonalRankMatchRequest& ask,
          const SeasonalRankBossRsp& duel);
