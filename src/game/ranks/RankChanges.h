#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/RankedRequests.h"

// Changes the account when a ranked duel starts: subtracts its price and counts it.
void ApplyChange(const AccountState& account, const StartSeasonalRankMatchRequest& request,
                 const SeasonalRankBossRsp& duel);
