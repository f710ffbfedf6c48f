#pragma once
#include "game/data/GuildWar.h"

// The season as a member of one of its guilds sees it. `mine` is the id of that guild.

// One of the two guilds that meet on a day.
struct WarSide {
    std::int32_t guild = 0;  // 0: nobody
    std::string name, avatar;
    std::int32_t attackScore = 0, defenseScore = 0;
    std::int32_t attackCount = 0;  // of a day that is not over
    std::int32_t scoreDelta = 0;   // in the ranking, of one that is
};

enum class GuildSeasonResult { NONE, WIN, LOSE, DRAW };

// The server calls them A and B; players see their own first.
struct WarMatchup {
    WarSide mine, other;
    GuildSeasonResult result{};
};
WarMatchup GetWarMatchup(const GuildPkStatus& today, std::int32_t mine);
WarMatchup GetWarMatchup(const GuildPkReportDaily& day, std::int32_t mine);

enum class GuildPkState {
    NotStarted,     // or over
    NoAttackTimes,  // the player has attacked today, or enough others have
    HasResult,
    NoOpponent,
    Normal,  // the player can attack
};
constexpr int MaxAttackTimes = 5, MaxDefenceMemberCount = 5;

GuildPkState GetMyGuildSeasonState(const GuildPkSeason& season, std::int32_t mine,
                                   std::int64_t now);
bool HasOpponent(GuildPkState state);  // the guild has an opponent today

// The last day counts; 0 outside of the season.
int GuildPkSeasonLeftDays(const GuildPkSeason& season, std::int64_t now);
std::string FormatSeason(const GuildPkSeason& season, std::int64_t now);  // its name, and the days
