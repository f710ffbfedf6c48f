#pragma once

// Rules for ranked duels. The first duels of a day are free, the others cost star dust.
constexpr int freeDuelsEachDay = 5, maxDuelsEachDay = 10;
constexpr int duelTimeout = 3600;  // seconds until a duel without a reported result counts as lost
constexpr auto noDuelsLeftText = "今天的挑战次数已达上限了……";

int GetStarCostByBattleTimes(int times);  // price of a duel after `times` other duels today
