#pragma once

// Ranked duels: some a day are free, some cost star dust.
constexpr int freeDuelsEachDay = 5, duelsEachDay = 10;

int GetStarCostByBattleTimes(int times);  // by the duels fought today
