#pragma once
// The guild war: a season in which the guilds are matched in pairs every day. Members of each guild
// attack bosses that have the equipment of the other guild's defenders. The server calls the two
// guilds A and B. Times are Unix seconds.
#include "game/data/StructItem.h"
#include "game/data/StructProfile.h"
#include "game/data/TreasureItem.h"

// Guilds in a group of the ranking: ranks 1 to 50, 51 to 100 and so on.
constexpr int guildsPerRankGroup = 50;

struct Guild4Pk {  // a guild in the ranking of the guild war
    std::int32_t guild = 0;
    std::int32_t score = 0;  // in this season
    std::int32_t rank = 0;
    std::string image;
    std::string name;
    bool cardValid = false;
    RECORD(Guild4Pk, guild, score, rank, image, name, cardValid)
};

struct GuildPkSeasonTime {
    std::int64_t start = 0;
    std::int64_t end = 0;
    std::int32_t season = 0;
    RECORD(GuildPkSeasonTime, start, end, season)
};

struct GuildPkStatus {    // today's match between two guilds in the guild war
    std::int32_t id = 0;  // id of the match; 0 if the guild has no opponent today
    std::int32_t guildA = 0, guildB = 0;
    std::string nameA, nameB;
    std::string avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0;  // see GuildPkBattle::attackScore
    // Health that the other guild's attackers have lost, in thousandths of their full health.
    std::int32_t defenseScoreA = 0, defenseScoreB = 0;
    std::int32_t attackCountA = 0, attackCountB = 0;
    std::int64_t time = 0;    // start of the day of the match
    std::int32_t result = 0;  // 0 until the match has ended; 1: A has won, 2: B has won, 3: a draw
    RECORD(GuildPkStatus, id, guildA, guildB, nameA, nameB, avatarA, avatarB, attackScoreA,
           attackScoreB, defenseScoreA, defenseScoreB, attackCountA, attackCountB, time, result)
};

struct GuildPkSeason {                // a season of the guild war, as one player sees it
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

struct GuildPkBoss {        // a defender of the other guild, who appears as a boss
    StructProfile profile;  // its `user` is 0 if the defender has deleted their account
    std::vector<StructItem> items;
    std::vector<TreasureItem> treasures;
    RECORD(GuildPkBoss, profile, items, treasures)
};

struct GuildPkBattle {              // data for one attack in the guild war
    std::vector<GuildPkBoss> boss;  // defenders in the order of the fights
    std::string token;              // identifies the attack; sent back with its result
    // Points of the guild's earlier attacks in this match: 1000 for each defeated defender, plus
    // the damage to the next one in thousandths of its health.
    std::int32_t attackScore = 0;
    // Status effects of the next defender, such as fire, which earlier attacks have left. Each is
    // written as "id:count"; they are joined by "+".
    std::string buff;
    RECORD(GuildPkBattle, boss, token, attackScore, buff)

    int GetFirstUndefeatedDefender() const { return attackScore / 1000; }
};

struct GuildPkReportDaily {  // result of one day in the guild war
    std::int32_t id = 0;
    std::int32_t guildA = 0, guildB = 0;
    std::string nameA, nameB;
    std::string avatarA, avatarB;
    std::int32_t attackScoreA = 0, attackScoreB = 0;  // as in GuildPkStatus
    std::int32_t defenseScoreA = 0, defenseScoreB = 0;
    std::int64_t time = 0;
    std::int32_t result = 0;                        // as in GuildPkStatus
    std::int32_t scoreDeltaA = 0, scoreDeltaB = 0;  // changes of the guilds' points in the season
    RECORD(GuildPkReportDaily, id, guildA, guildB, nameA, nameB, avatarA, avatarB, attackScoreA,
           attackScoreB, defenseScoreA, defenseScoreB, time, result, scoreDeltaA, scoreDeltaB)
};

struct GuildPkReportItem {  // one player's attack on one defender in the guild war
    std::int32_t attackUserId = 0, defenseUserId = 0;
    std::string attackName, defenseName;
    std::int32_t attackScore = 0;
    std::int32_t defenseScore = 0;
    std::string attackAvatar, defenseAvatar;
    bool isSuccess = false;  // whether the defender is defeated
    std::int32_t attackGuild = 0;
    std::int64_t time = 0;  // when the game server stored the result
    RECORD(GuildPkReportItem, attackUserId, defenseUserId, attackName, defenseName, attackScore,
           defenseScore, attackAvatar, defenseAvatar, isSuccess, attackGuild, time)
};

// The report about one day of the guild war, with the single attacks.
struct GuildPkReport {
    std::optional<GuildPkReportDaily> daily;
    std::vector<GuildPkReportItem> logs;
    RECORD(GuildPkReport, daily, logs)
};
