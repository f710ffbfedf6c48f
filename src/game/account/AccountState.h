#pragma once
#include <cstdint>

struct GuildStats;
struct SeasonalRankStatus;
struct StructMe;
class Tables;

// A player's account, which mutations change (see Account.h). For each mutation there is a function
// `ApplyChange`, for example in StoreChanges.h. It makes the change that follows from the request
// and its response:
//
//     void ApplyChange(const AccountState& account, const BuyStarRequest& request,
//                      const StructUserRaw& response);
//
// The game server and the client both call it, so that their copies of the account stay the same.
struct AccountState {
    StructMe& me;
    SeasonalRankStatus& season;
    GuildStats& guild;  // the player's data as a member, not the guild
    const Tables& tables;
    // When the change was made, in Unix seconds: by the game server's clock, or by the phone's
    // while the change is optimistic.
    std::int64_t now;
};
