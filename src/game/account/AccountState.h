#pragma once
#include "game/data/SeasonalRank.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"

// An account at the moment of a deed. What a deed does to it is one function `Book`, beside the
// prices of its area, that goes by what was asked and what was answered:
//
//     void ApplyChange(const Ledger& account, const BuyStarRequest& ask, const StructUserRaw&
//     answer);
//
// The game server calls it as it decides, the phone as it hears. So both have the same.
struct AccountState {
    StructMe& me;
    SeasonalRankStatus& season;
    GuildStats& guild;
    const Tables& tables;
    std::int64_t now;  // by the game server's clock, in Unix seconds
};
