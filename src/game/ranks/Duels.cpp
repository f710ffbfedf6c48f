#include "game/ranks/Duels.h"

#include <algorithm>

int GetStarCostByBattleTimes(int times) {
    constexpr int prices[] = {10, 20, 40, 80, 100};
    if (times >= 0 && times < freeDuelsEachDay) return 0;
    return times < freeDuelsEachDay ? 100 : prices[std::min(times - freeDuelsEachDay, 4)];
}
