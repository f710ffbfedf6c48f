#include "game/home/Progress.h"

#include <algorithm>

#include "game/battle/run/BattleData.h"
#include "game/data/GameDay.h"
#include "game/data/PlayerLevel.h"

int GetMyLevel(const App& app) {
    const auto& me = app.Get<Data>().me;
    return me ? GetLevel(app.Get<Tables>(), me->medal.Get()).level : 1;
}

bool IsMySeasonCardValid(const Data& data, std::int64_t now) { return now < data.dream.Get().card; }

// Without a season card the reward is divided as the game server says.
RunResult RewardOf(const BattleRoom& battle, bool hasSeasonCard) {
    const auto credited = [&](int reward) {
        if (hasSeasonCard) return reward;
        return battle.factor == 0 ? 0 : reward / battle.factor;
    };
    const RunResult& brought = battle.brings;
    RunResult reward{.star = credited(brought.star), .medal = credited(brought.medal)};
    if (brought.wins > 0) {
        reward.wins = credited(brought.wins);
        reward.points = hasSeasonCard ? 2 : 1;
    }
    return reward;
}

bool GetIsLevelUp(const Tables& tables, const StructUser& me) {
    return GetLevel(tables, me.medal.Get()).level > GetLevel(tables, me.medalLast).level;
}

bool HasChest(const StructDream& dream) { return dream.taskCount > 2 || dream.gemChest > 0; }

void CreditWins(StructDream& dream, int wins, int points) {
    dream.taskCount += wins;
    dream.gemCount += points;
    if (dream.gemCount < 3) return;
    dream.gemCount -= 3;
    dream.gemChest += 3;
}

void CountForGift(StructSevenDays& gift) {
    if (gift.ongoing && !gift.hasReceived && gift.days <= 7) ++gift.battleCount;
}

bool IsUnderBattleLimit(const StructDream& dream) {
    const bool isOfEarlierDay = dream.battle < dream.timeStamp;
    return isOfEarlierDay || dream.battleCount < BattleCountEachDay;
}

float DayGone(std::int64_t now) {
    const auto left = float(TimeStampToEndOfDay(now) - now);
    return std::clamp(1 - left / 86400, 0.0f, 1.0f);
}
