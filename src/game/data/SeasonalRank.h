#pragma once
// Data about the ranked season, in which players fight duels against bosses that have other
// players' equipment. Times are Unix seconds.
#include "engine/records/Record.h"

struct SeasonalRankTime {
    std::int32_t season = 0;
    std::int64_t start = 0, end = 0;
    RECORD(SeasonalRankTime, season, start, end)
    bool operator==(const SeasonalRankTime&) const = default;
};

struct SeasonalRankStatus {   // a player's progress in the ranked season
    std::int32_t battle = 0;  // duels today
    std::int32_t myRank = 0, myScore = 0;
    std::int32_t task = 0;          // wins that count for today's task
    std::int32_t battleTotal = 0;   // duels this season
    std::int32_t paid = 0;          // number of duels up to which the paid rewards were claimed
    std::int32_t free = 0;          // number of duels up to which the free rewards were claimed
    std::int32_t unlockedPaid = 0;  // 1 once the player has bought the paid rewards
    std::int32_t legend5 = 0;       // 1 once the legendary item for 5 duels was claimed
    RECORD(SeasonalRankStatus, battle, myRank, myScore, task, battleTotal, paid, free, unlockedPaid,
           legend5)
    bool operator==(const SeasonalRankStatus&) const = default;
};

struct SeasonalRankInfo {  // a player in the ranking of the season
    std::int32_t user = 0;
    std::int32_t rank = 0;
    std::string name;
    std::string image;
    std::int32_t score = 0;  // in this season
    bool cardValid = false;
    RECORD(SeasonalRankInfo, user, rank, name, image, score, cardValid)
    bool operator==(const SeasonalRankInfo&) const = default;
};

struct SeasonalRank {
    SeasonalRankTime seasonTime;
    SeasonalRankStatus status;
    // The players around this one: ranks 1 to 50, 51 to 100 and so on.
    std::vector<SeasonalRankInfo> rankInfos;
    RECORD(SeasonalRank, seasonTime, status, rankInfos)
};

struct SeasonalRankAll {  // one page of the ranking of the season
    std::optional<std::vector<SeasonalRankInfo>> rankInfos;  // missing if the page has no players
    RECORD(SeasonalRankAll, rankInfos)
};

struct SeasonalRankEnemy {  // an opponent whom the player can choose for a ranked duel
    std::int32_t user = 0;
    std::string name;
    std::string image;
    std::int32_t scoreEquip = 0;  // equipment score
    bool cardValid = false;
    std::int32_t score = 0;      // in this season
    std::int32_t scoreWin = 0;   // change of the player's score after a win
    std::int32_t scoreLose = 0;  // change of the player's score after a defeat
    RECORD(SeasonalRankEnemy, user, name, image, scoreEquip, cardValid, score, scoreWin, scoreLose)
};

// How a ranked duel or an attack in the guild war went.
struct ResultStateReq {
    // The player's attributes, such as health and attack, joined by "+". In a ranked duel, four
    // item ids come first: the clothing (top) and weapon of the player, then those of the boss.
    std::string attribute;
    std::string treasure;  // chosen families: the id of the first treasure of each, joined by "+"
    std::string time;      // duration of the fight in seconds
    // Number of hits on enemies. In a ranked duel, "False+" before the number means that an enemy
    // was alive at the end, "True+" that there was none, even if the player has not met the boss.
    std::string boss;
    RECORD(ResultStateReq, attribute, treasure, time, boss)
};
