#pragma once
#include <cstdint>

class App;
struct StructDream;
struct StructMe;
struct StructSevenDays;
class Tables;

int GetMyLevel(const App& app);  // level of the signed-in player; 1 if nobody is signed in

// Returns whether the player has reached a new level since they last opened the level screen, when
// they had `medalLast` medals.
bool GetIsLevelUp(const Tables& tables, int medal, int medalLast);

// Three wins can be exchanged for one chest with equipment. Three points are exchanged for three
// chests with gems.
constexpr int winsPerChest = 3;
// Returns how many chests the player gets for these wins. If `allOpen` is false, at most one.
int CountOpenableWinChests(int wins, bool allOpen);
bool HasWinChest(const StructDream& dream);  // for equipment or gems
void AddWinsTowardsChests(StructDream& dream, int wins, int points);
void CountBattleForGift(StructSevenDays& gift);  // for the seven gifts for new players

// Number of won runs on each game day that bring full rewards. Further ones only bring star dust.
constexpr int BattleCountEachDay = 24;
int CountBattlesToday(const StructMe& me);
bool IsUnderBattleLimit(const StructMe& me);

float GetDayProgress(std::int64_t now);  // fraction of the game day that has passed
