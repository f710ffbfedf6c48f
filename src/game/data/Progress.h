#pragma once
#include "game/data/Data.h"
#include "game/data/Tables.h"

class App;
struct StructDream;
struct StructSevenDays;

int GetMyLevel(const App& app);  // of the signed-in player; 1 without one

// The three bars at the top of the home screen, and what a battle adds to them.

// The player has a level that they have not looked at yet.
bool GetIsLevelUp(const Tables& tables, int medal, int medalLast);

// Three wins make an equipment chest, and three points three gem chests.
bool HasChest(const StructDream& dream);
void CreditWins(StructDream& dream, int wins, int points);
void CountForGift(StructSevenDays& gift);  // one of the first seven days

// Only so many battles a day bring experience.
constexpr int BattleCountEachDay = 24;
bool IsUnderBattleLimit(const StructDream& dream);

float DayGone(std::int64_t now);  // the share of the game day that is over
