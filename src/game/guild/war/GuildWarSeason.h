#pragma once
#include "game/data/GuildWar.h"

// The guild war's season as seen by one guild. `myGuildId` is the id of that guild.

// One of the two guilds that fight each other on a day.
struct WarSide {
    std::int32_t guildId = 0;  // 0 if there is no opponent
    std::string name, avatar;
    std::int32_t attackScore = 0;
    std::int32_t defenseScore = 0;
    std::int32_t attackCount = 0;  // today; not set for reports
    std::int32_t scoreDelta = 0;   // change of the ranking points; only set for reports
};

enum class GuildSeasonResult { NONE, WIN, LOSE, DRAW };

// Two guilds that fight each other on a day, and the result. The server calls them A and B; here,
// the player's own guild comes first.
struct WarMatchup {
    WarSide ownSide, opponent;
    GuildSeasonResult result{};
};
WarMatchup GetWarMatchup(const GuildPkStatus& today, std::int32_t myGuildId);
WarMatchup GetWarMatchup(const GuildPkReportDaily& day, std::int32_t myGuildId);

enum class GuildPkState {
    NotStarted,     // the season has not started, or it is over
    NoAttackTimes,  // no attack is left: each member has one a day, the whole guild five
    HasResult,
    NoOpponent,
    Normal,  // the player has an attack left
};
constexpr int MaxAttackTimes = 5, MaxDefenceMemberCount = 5;

GuildPkState GetMyGuildSeasonState(const GuildPkSeason& season, std::int32_t myGuildId,
                                   std::int64_t now);
bool HasOpponent(GuildPkState state);

// Returns the number of days until the season ends, including the last day; 0 outside of the
// season.
int GuildPkSeasonLeftDays(const GuildPkSeason& season, std::int64_t now);
// Returns a text with the season's name and the days left.
std::string FormatSeason(const GuildPkSeason& season, std::int64_t now);
