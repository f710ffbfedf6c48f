#include "game/home/Progress.h"

#include <algorithm>

#include "game/data/GameDay.h"
#include "game/data/PlayerLevel.h"

bool IsMySeasonCardValid(const Data& data, std::int64_t now) { return now < data.dream.Get().card; }

int Credited(int reward, int factor, bool hasSeasonCard) {
    if (hasSeasonCard) return reward;
    return factor == 0 ? 0 : reward / factor;
}

bool GetIsLevelUp(const Tables& tables, const StructUser& me) {
    return GetLevel(tables, me.medal.Get()).level > GetLevel(tables, me.medalLast).level;
}

bool HasChest(const StructDream& dream) { return dream.taskCount > 2 || dream.gemChest > 0; }

void CreditBattle(Data& data, int wins, int factor, std::int64_t now) {
    const bool hasCard = IsMySeasonCardValid(data, now);
    data.sevenDaysGift.Change([](StructSevenDays& gift) {
        if (gift.ongoing && !gift.hasReceived && gift.days <= 7) ++gift.battleCount;
    });
    data.dream.Change([&](StructDream& dream) {
        dream.gemCount += hasCard ? 2 : 1;
        if (dream.gemCount >= 3) {
            dream.gemCount -= 3;
            dream.gemChest += 3;
        }
        dream.taskCount += Credited(wins, factor, hasCard);
    });
}

bool IsUnderBattleLimit(const StructDream& dream) {
    const bool isOfEarlierDay = dream.battle < dream.timeStamp;
    return isOfEarlierDay || dream.battleCount < BattleCountEachDay;
}

float DayGone(std::int64_t now) {
    const auto left = float(TimeStampToEndOfDay(now) - now);
    return std::clamp(1 - left / 86400, 0.0f, 1.0f);
}
