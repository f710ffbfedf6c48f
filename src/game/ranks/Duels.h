#pragma once

// Ranked duels: some a day are free, some cost star dust.
constexpr int freeDuelsEachDay = 5, duelsEachDay = 10;
constexpr int duelTimeout = 3600;  // then it counts as lost
constexpr auto noDuelsLeftText = "今天的挑战次数已达上限了……";

int GetStarCostByBattleTimes(int times);  // by the duels fought today
