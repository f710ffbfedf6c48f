#include "game/data/Progress.h"

#include "engine/core/App.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/PlayerLevel.h"
#include "game/data/StructMe.h"

int GetMyLevel(const App& app) {
    const auto& me = app.Get<Data>().me;
    return me ? GetLevel(app.Get<Tables>(), me->medal.Get()).level : 1;
}

bool GetIsLevelUp(const Tables& tables, int medal, int medalLast) {
    return GetLevel(tables, medal).level > GetLevel(tables, medalLast).level;
}

int ChestsForWins(int wins, bool allOpen) {
    const int chests = wins / winsForChest;
    return allOpen ? chests : std::min(chests, 1);
}

bool HasChest(const StructDream& dream) {
    return dream.taskCount >= winsForChest || dream.gemChest > 0;
}

void CreditWins(StructDream& dream, int wins, int points) {
    dream.taskCount += wins;
    dream.gemCount += points;
    if (dream.gemCount < winsForChest) return;
    dream.gemCount -= winsForChest;
    dream.gemChest += winsForChest;
}

void CountBattleForGift(StructSevenDays& gift) {
    if (gift.ongoing && !gift.hasReceived && gift.days <= 7) ++gift.battleCount;
}

int BattlesToday(const StructMe& me) {
    return me.dream.battle < me.timestamp ? 0 : me.dream.battleCount;
}

bool IsUnderBattleLimit(const StructMe& me) { return BattlesToday(me) < BattleCountEachDay; }

float DayProgress(std::int64_t now) {
    const auto left = float(TimeStampToEndOfDay(now) - now);
    return std::clamp(1 - left / secondsADay, 0.0f, 1.0f);
}
