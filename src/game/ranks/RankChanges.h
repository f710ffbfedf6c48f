#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/RankedRequests.h"

// What a ranked duel costs, from its beginning on.
void ApplyChange(const AccountState& account, const StartSeasonalRankMatchRequest& ask,
                 const SeasonalRankBossRsp& duel);
