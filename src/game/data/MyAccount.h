#pragma once
#include "game/data/GuildDetail.h"
#include "game/data/SeasonalRank.h"
#include "game/data/StructMe.h"

// The client's copy of the account, together with data about the ranked season and the guild.
struct MyAccount : StructMe {
    SeasonalRankStatus season;  // all 0 until the ranked season was loaded
    // The player's guild. Missing until it was loaded; the guild's id is 0 if the player has none.
    std::optional<GuildDetail> myGuild;
    bool operator==(const MyAccount&) const = default;
};
