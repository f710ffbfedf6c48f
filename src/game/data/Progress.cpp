#include "game/data/Progress.h"

#include "engine/core/App.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/PlayerLevel.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"

int GetMyLevel(const App& app) {
    const auto& me = app.Get<Data>().me;
    return me ? GetLevel(app.Get<Tables>(), me->medal.Get()).level : 1;
}

bool GetIsLevelUp(const Tables& tables, int medal, int medalLast) {
    return GetLevel(tables, medal).level > GetLevel(tables, medalLast).level;
}

int CountOpenableWinChests(int wins, bool allOpen) {
    const int chests = wins / winsPerChest;
    return allOpen ? chests : std::min(chests, 1);
}

bool HasWinChest(const StructDream& dream) {
    return dream.taskCount >= winsPerChest || dream.gemChest > 0;
}

void AddWinsTowardsChests(StructDream& dream, int wins, int points) {
    dream.taskCount += wins;
    dream.gemCount += points;
    if (dream.gemCount < winsPerChest) return;
    dream.gemCount -= winsPerChest;
    dream.gemChest += winsPerChest;
}

void CountBattleForGift(StructSevenDays& gift) {
    if (gift.ongoing && !gift.hasReceived && gift.days <= 7) ++gift.battleCount;
}

int CountBattlesToday(const StructMe& me) {
    return me.dream.battle < me.timestamp ? 0 : me.dream.battleCount;
}

bool IsUnderBattleLimit(const StructMe& me) { return CountBattlesToday(me) < BattleCountEachDay; }

float GetDayProgress(std::int64_t now) {
    const auto secondsLeft = float(TimeStampToEndOfDay(now) - now);
    return std::clamp(1 - secondsLeft / secondsPerDay, 0.0f, 1.0f);
}
