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
    return std::clamp(1 - left / secondsADay, 0.0f, 1.0f);
}
