#include "game/guild/war/GuildWarSeason.h"

#include "game/data/GameDay.h"
#include "game/ranks/Seasons.h"

static GuildSeasonResult GetMatchupResult(bool isGuildA, std::int32_t result) {
    if (result == 0) return GuildSeasonResult::NONE;
    if (result == 3) return GuildSeasonResult::DRAW;
    return (result == 1) == isGuildA ? GuildSeasonResult::WIN : GuildSeasonResult::LOSE;
}

static WarMatchup ArrangeOwnSideFirst(WarSide a, WarSide b, std::int32_t result,
                                      std::int32_t myGuildId) {
    const bool isGuildA = a.guildId == myGuildId;
    if (!isGuildA) std::swap(a, b);
    return {std::move(a), std::move(b), GetMatchupResult(isGuildA, result)};
}

// Returns the two guilds that fight each other on a day. Works for today's status and for reports.
template <class Record>
static std::pair<WarSide, WarSide> GetSides(const Record& day) {
    return {{day.guildA, day.nameA, day.avatarA, day.attackScoreA, day.defenseScoreA},
            {day.guildB, day.nameB, day.avatarB, day.attackScoreB, day.defenseScoreB}};
}

WarMatchup GetWarMatchup(const GuildPkStatus& today, std::int32_t myGuildId) {
    auto [a, b] = GetSides(today);
    a.attackCount = today.attackCountA;
    b.attackCount = today.attackCountB;
    return ArrangeOwnSideFirst(a, b, today.result, myGuildId);
}

WarMatchup GetWarMatchup(const GuildPkReportDaily& day, std::int32_t myGuildId) {
    auto [a, b] = GetSides(day);
    a.scoreDelta = day.scoreDeltaA;
    b.scoreDelta = day.scoreDeltaB;
    return ArrangeOwnSideFirst(a, b, day.result, myGuildId);
}

GuildPkState GetMyGuildSeasonState(const GuildPkSeason& season, std::int32_t myGuildId,
                                   std::int64_t now) {
    if (!season.IsInSeason(now)) return GuildPkState::NotStarted;
    const WarMatchup matchup = GetWarMatchup(season.status, myGuildId);
    if (season.status.id == 0 || matchup.opponent.guildId == 0) return GuildPkState::NoOpponent;
    if (matchup.result != GuildSeasonResult::NONE) return GuildPkState::HasResult;
    if (season.hasAttacked || matchup.ownSide.attackCount >= MaxAttackTimes)
        return GuildPkState::NoAttackTimes;
    return GuildPkState::Normal;
}

bool HasOpponent(GuildPkState state) {
    return state != GuildPkState::NotStarted && state != GuildPkState::NoOpponent;
}

int GuildPkSeasonLeftDays(const GuildPkSeason& season, std::int64_t now) {
    return season.IsInSeason(now)
               ? int((season.seasonTime->end - now + secondsPerDay - 1) / secondsPerDay)
               : 0;
}

std::string FormatSeason(const GuildPkSeason& season, std::int64_t now) {
    const int number = season.seasonTime ? season.seasonTime->season : 0;
    return FormatSeason(number, GuildPkSeasonLeftDays(season, now), now);
}
