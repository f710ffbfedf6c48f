#pragma once
// A season in which two guilds meet each day, and members attack the other's recorded defenders.
// The server names the two A and B. Times are Unix seconds.
#include "game/data/StructUserRaw.h"

constexpr int guildsInGroup = 50;  // those next to each other in the ranking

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

// Today's meeting.
struct GuildPkStatus {
    std::int32_t id = 0;  // 0: no opponent
    std::int32_t guildA = 0, guildB = 0;
    std::string nameA, nameB, avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0, defenseScoreA = 0, defenseScoreB = 0;
    std::int32_t attackCountA = 0, attackCountB = 0;
    std::int64_t time = 0;
    std::int32_t result = 0;  // 1: A has won, 2: B, 3: nobody; 0 until then
    RECORD(GuildPkStatus, id, guildA, guildB, nameA, nameB, avatarA, avatarB, attackScoreA,
           attackScoreB, defenseScoreA, defenseScoreB, attackCountA, attackCountB, time, result)
};

struct GuildPkSeason {
    std::vector<Guild4Pk> rankInfos;  // the first of the ranking
    std::optional<GuildPkSeasonTime> seasonTime;
    GuildPkStatus status;
    std::optional<Guild4Pk> myRankInfo;
    bool hasAttacked = false;  // the asking player, today
    RECORD(GuildPkSeason, rankInfos, seasonTime, status, myRankInfo, hasAttacked)

    bool IsInSeason(std::int64_t now) const {
        return seasonTime && seasonTime->start <= now && now <= seasonTime->end;
    }
};

struct GuildPkBoss {
    StructProfile profile;  // user 0: nobody stands here
    std::vector<StructItem> items;
    std::vector<TreasureItem> treasures;
    RECORD(GuildPkBoss, profile, items, treasures)
};

// An attack: the defenders in their order, and what is needed to report its end.
struct GuildPkBattle {
    std::vector<GuildPkBoss> boss;
    std::string token;
    std::int32_t attackScore = 0;  // 1000 for each defender that was beaten before
    std::string buff;
    RECORD(GuildPkBattle, boss, token, attackScore, buff)

    int FirstStanding() const { return attackScore / 1000; }
};

struct GuildPkReportDaily {
    std::int32_t id = 0, guildA = 0, guildB = 0;
    std::string nameA, nameB, avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0, defenseScoreA = 0, defenseScoreB = 0;
    std::int64_t time = 0;
    std::int32_t result = 0;  // as in GuildPkStatus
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

// A day's meeting, where the page has one, and single attacks.
struct GuildPkReport {
    std::optional<GuildPkReportDaily> daily;
    std::vector<GuildPkReportItem> logs;
    RECORD(GuildPkReport, daily, logs)
};
