#pragma once
// Data about the ranked season, in which players fight duels against bosses that have other
// players' equipment. Times are Unix seconds.
#include "game/data/StructUserRaw.h"

struct SeasonalRankTime {
    std::int32_t season = 0;
    std::int64_t start = 0, end = 0;
    RECORD(SeasonalRankTime, season, start, end)
    bool operator==(const SeasonalRankTime&) const = default;
};

struct SeasonalRankStatus {
    std::int32_t battle = 0;  // duels that the player has fought today
    std::int32_t myRank = 0, myScore = 0;
    std::int32_t task = 0;         // wins that count for today's task
    std::int32_t battleTotal = 0;  // duels that the player has fought this season
    // Numbers of duels up to which the player has claimed the rewards of the paid and the free
    // track.
    std::int32_t paid = 0, free = 0;
    // `unlockedPaid` is 1 once the player has bought the season's paid rewards, `legend5` once they
    // have claimed the legendary item among these.
    std::int32_t unlockedPaid = 0, legend5 = 0;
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
    std::optional<std::vector<SeasonalRankInfo>> rankInfos;  // missing after the last page
    RECORD(SeasonalRankAll, rankInfos)
};

struct SeasonalRankEnemy {
    std::int32_t user = 0;
    std::string name, image;
    std::int32_t scoreEquip = 0;
    bool cardValid = false;
    std::int32_t score = 0;
    // Changes of the player's score: after a win, and after a defeat.
    std::int32_t scoreWin = 0, scoreLose = 0;
    RECORD(SeasonalRankEnemy, user, name, image, scoreEquip, cardValid, score, scoreWin, scoreLose)
};

struct SeasonalRankEnemyRsp {
    std::vector<SeasonalRankEnemy> infoEnemies;
    RECORD(SeasonalRankEnemyRsp, infoEnemies)
};

struct SeasonalRankBossRsp {
    std::string token;
    std::int32_t star = 0, score = 0;  // the player's star dust and score after paying for the duel
    std::optional<StructUserRaw> boss;
    RECORD(SeasonalRankBossRsp, token, star, score, boss)
};

struct SeasonalRankResultRsp {
    bool hasWin = false;
    std::int32_t medal = 0;  // medals that the player has now
    std::int32_t score = 0;  // change of the player's score
    RECORD(SeasonalRankResultRsp, hasWin, medal, score)
};

// Details of a duel or of an attack in the guild war. They are signed as JSON text and sent with
// the result.
struct ResultStateReq {
    std::string attribute, treasure, time, boss;
    RECORD(ResultStateReq, attribute, treasure, time, boss)
};
