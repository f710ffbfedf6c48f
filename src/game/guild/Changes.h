#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/GuildRequests.h"

// What a player's guild does to their account.

void Book(const Ledger& account, const GuildCreateRequest& ask, const GuildResponse& founded);
void Book(const Ledger& account, const GuildUpdateRequest& ask, const GuildResponse& changed);
void Book(const Ledger& account, const GuildExitRequest& ask, const GuildResponse&);
void Book(const Ledger& account, const GuildDisbandRequest& ask, const GuildResponse&);
void Book(const Ledger& account, const GuildGiftFreeRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GuildGiftPaidRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GuildRewardProgressClaimRequest& ask,
          const BasicClass& moon);
