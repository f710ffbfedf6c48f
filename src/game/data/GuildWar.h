#pragma once
// The guild war: a season in which each guild meets another one every day. Its members attack
// recorded copies of the other guild's defenders. The server calls the two guilds A and B. Times
// are Unix seconds.
#include "game/data/StructUserRaw.h"

// Guilds in a group of the ranking: ranks 1 to 50, 51 to 100 and so on.
constexpr int guildsPerRankGroup = 50;

struct Guild4Pk {
    std::int32_t guild = 0, score = 0, rank = 0;
    std::string image, name;
    bool cardValid = false;
    RECORD(Guild4Pk, guild, score, rank, image, name, cardValid)
};

struct GuildPkSeasonTime {
    std::int64_t start = 0, end = 0;
    std::int32_t season = 0;
    RECORD(GuildPkSeasonTime, start, end, season)
};

// Today's match between two guilds.
struct GuildPkStatus {
    std::int32_t id = 0;  // 0 if the guild has no opponent today
    std::int32_t guildA = 0, guildB = 0;
    std::string nameA, nameB, avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0, defenseScoreA = 0, defenseScoreB = 0;
    std::int32_t attackCountA = 0, attackCountB = 0;
    std::int64_t time = 0;
    // 0 until the match has ended; 1: guild A has won, 2: guild B has won, 3: a draw
    std::int32_t result = 0;
    RECORD(GuildPkStatus, id, guildA, guildB, nameA, nameB, avatarA, avatarB, attackScoreA,
           attackScoreB, defenseScoreA, defenseScoreB, attackCountA, attackCountB, time, result)
};

struct GuildPkSeason {
    std::vector<Guild4Pk> rankInfos;  // the first guilds in the ranking group of the player's guild
    std::optional<GuildPkSeasonTime> seasonTime;
    GuildPkStatus status;
    std::optional<Guild4Pk> myRankInfo;
    bool hasAttacked = false;  // whether the requesting player has attacked today
    RECORD(GuildPkSeason, rankInfos, seasonTime, status, myRankInfo, hasAttacked)

    bool IsInSeason(std::int64_t now) const {
        return seasonTime && seasonTime->start <= now && now <= seasonTime->end;
    }
};

struct GuildPkBoss {
    StructProfile profile;  // its `user` is 0 if there is no defender
    std::vector<StructItem> items;
    std::vector<TreasureItem> treasures;
    RECORD(GuildPkBoss, profile, items, treasures)
};

// Data for one attack: the defenders in the order of the fights, and the token that must be sent
// with the result.
struct GuildPkBattle {
    std::vector<GuildPkBoss> boss;
    std::string token;
    // Score of earlier attacks: 1000 for each defeated defender, and a part of 1000 for damage to
    // the next one.
    std::int32_t attackScore = 0;
    std::string buff;
    RECORD(GuildPkBattle, boss, token, attackScore, buff)

    int GetFirstUndefeatedDefender() const { return attackScore / 1000; }
};

struct GuildPkReportDaily {
    std::int32_t id = 0, guildA = 0, guildB = 0;
    std::string nameA, nameB, avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0, defenseScoreA = 0, defenseScoreB = 0;
    std::int64_t time = 0;
    std::int32_t result = 0;  // same values as in GuildPkStatus
    std::int32_t scoreDeltaA = 0, scoreDeltaB = 0;
    RECORD(GuildPkReportDaily, id, guildA, guildB, nameA, nameB, avatarA, avatarB, attackScoreA,
           attackScoreB, defenseScoreA, defenseScoreB, time, result, scoreDeltaA, scoreDeltaB)
};

struct GuildPkReportItem {
    std::int32_t attackUserId = 0, defenseUserId = 0;
    std::string attackName, defenseName;
    std::int32_t attackScore = 0, defenseScore = 0;
    std::string attackAvatar, defenseAvatar;
    bool isSuccess = false;
    std::int32_t attackGuild = 0;
    std::int64_t time = 0;
    RECORD(GuildPkReportItem, attackUserId, defenseUserId, attackName, defenseName, attackScore,
           defenseScore, attackAvatar, defenseAvatar, isSuccess, attackGuild, time)
};

// One page of the guild war's reports: single attacks, and the result of a day if the page contains
// one.
struct GuildPkReport {
    std::optional<GuildPkReportDaily> daily;
    std::vector<GuildPkReportItem> logs;
    RECORD(GuildPkReport, daily, logs)
};
