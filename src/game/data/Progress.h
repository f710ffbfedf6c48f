#pragma once
#include "game/data/Data.h"
#include "game/data/Tables.h"

class App;
struct StructDream;
struct StructMe;
struct StructSevenDays;

int GetMyLevel(const App& app);  // of the signed-in player; 1 without one

// The three bars at the top of the home screen, and what a battle adds to them.

// The player has a level that they have not looked at yet.
bool GetIsLevelUp(const Tables& tables, int medal, int medalLast);

// So many wins make an equipment chest, and as many points one gem chest each.
constexpr int winsForChest = 3;
int ChestsForWins(int wins, bool allOpen);  // how many they are good for, opening one or all
bool HasChest(const StructDream& dream);
void CreditWins(StructDream& dream, int wins, int points);
void CountBattleForGift(StructSevenDays& gift);  // one of the first seven days

// Only so many battles a day bring experience.
constexpr int BattleCountEachDay = 24;
int BattlesToday(const StructMe& me);
bool IsUnderBattleLimit(const StructMe& me);

float DayProgress(std::int64_t now);  // the share of the game day that is over
