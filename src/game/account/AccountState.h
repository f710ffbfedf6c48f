#pragma once
#include "game/data/SeasonalRank.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"

// A player's account with everything that the player's requests can change. For each such request
// there is a function `ApplyChange`, for example in StoreChanges.h. It makes the change that
// follows from the request and its response:
//
//     void ApplyChange(const AccountState& account, const BuyStarRequest& request,
//                      const StructUserRaw& response);
//
// The game server calls it when it executes the request, and the client when it receives the
// response. So both copies of the account stay the same.
struct AccountState {
    StructMe& me;
    SeasonalRankStatus& season;
    GuildStats& guild;  // the player's data as a member, not the guild
    const Tables& tables;
    std::int64_t now;  // Unix seconds by the game server's clock
};
