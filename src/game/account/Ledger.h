#pragma once
#include "game/data/SeasonalRank.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"

// An account at the moment of a deed. What a deed does to it is one function `Book`, beside the
// prices of its area, that goes by what was asked and what was answered:
//
//     void Book(const Ledger& account, const BuyStarRequest& ask, const StructUserRaw& answer);
//
// The game server calls it as it decides, the phone as it hears. So both have the same.
struct Ledger {
    StructMe& me;
    SeasonalRankStatus& season;
    GuildStats& guild;
    const Tables& tables;
    std::int64_t now;  // by the game server's clock, in Unix seconds
};

// Both note the latest deeds by their numbers: what comes late or twice is done once.
inline void NoteDeed(StructMe& me, std::int64_t number) {
    constexpr std::size_t latest = 20;
    me.lastDeeds.push_back(number);
    if (me.lastDeeds.size() > latest) me.lastDeeds.erase(me.lastDeeds.begin());
}
inline bool HasDone(const StructMe& me, std::int64_t number) {
    return std::ranges::count(me.lastDeeds, number) > 0;
}
