#pragma once
// The ranked season: duels against recorded players. Times are Unix seconds.
#include "game/data/StructUserRaw.h"

struct SeasonalRankTime {
    std::int32_t season = 0;
    std::int64_t start = 0, end = 0;
    RECORD(SeasonalRankTime, season, start, end)
    bool operator==(const SeasonalRankTime&) const = default;
};

struct SeasonalRankStatus {
    std::int32_t battle = 0;  // today
    std::int32_t myRank = 0, myScore = 0;
    std::int32_t task = 0;                       // wins of the day's task
    std::int32_t battleTotal = 0;                // this season
    std::int32_t paid = 0, free = 0;             // up to which battle rewards were claimed
    std::int32_t unlockedPaid = 0, legend5 = 0;  // 0: not yet
    RECORD(SeasonalRankStatus, battle, myRank, myScore, task, battleTotal, paid, free, unlockedPaid,
           legend5)
    bool operator==(const SeasonalRankStatus&) const = default;
};

struct SeasonalRankInfo {
    std::int32_t user = 0, rank = 0;
    std::string name, image;
    std::int32_t score = 0;
    bool cardValid = false;
    RECORD(SeasonalRankInfo, user, rank, name, image, score, cardValid)
    bool operator==(const SeasonalRankInfo&) const = default;
};

struct SeasonalRank {
    SeasonalRankTime seasonTime;
    SeasonalRankStatus status;
    std::vector<SeasonalRankInfo> rankInfos;
    RECORD(SeasonalRank, seasonTime, status, rankInfos)
};

struct SeasonalRankAll {
    std::optional<std::vector<SeasonalRankInfo>> rankInfos;  // none after the last page
    RECORD(SeasonalRankAll, rankInfos)
};

struct SeasonalRankEnemy {
    std::int32_t user = 0;
    std::string name, image;
    std::int32_t scoreEquip = 0;
    bool cardValid = false;
    std::int32_t score = 0;
    std::int32_t scoreWin = 0, scoreLose = 0;  // what a duel brings or costs
    RECORD(SeasonalRankEnemy, user, name, image, scoreEquip, cardValid, score, scoreWin, scoreLose)
};

struct SeasonalRankEnemyRsp {
    std::vector<SeasonalRankEnemy> infoEnemies;
    RECORD(SeasonalRankEnemyRsp, infoEnemies)
};

struct SeasonalRankBossRsp {
    std::string token;
    std::int32_t star = 0, score = 0;  // the player's, after the fee
    std::optional<StructUserRaw> boss;
    RECORD(SeasonalRankBossRsp, token, star, score, boss)
};

struct SeasonalRankResultRsp {
    bool hasWin = false;
    std::int32_t medal = 0;  // held
    std::int32_t score = 0;  // gained
    RECORD(SeasonalRankResultRsp, hasWin, medal, score)
};

// How a duel or an attack on a guild went. Its JSON text is signed and sent with the result.
struct ResultStateReq {
    std::string attribute, treasure, time, boss;
    RECORD(ResultStateReq, attribute, treasure, time, boss)
};
