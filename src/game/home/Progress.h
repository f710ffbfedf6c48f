#pragma once
#include "game/data/Data.h"
#include "game/data/Tables.h"

// The three bars at the top of the home screen, and what a battle adds to them. The game server
// keeps the same account; this is the player's own picture of it.

// A season card doubles what battles bring.
bool IsMySeasonCardValid(const Data& data, std::int64_t now);

// What counts of a battle's reward. The divisor is the game server's, and 1 for most battles.
int Credited(int reward, int factor, bool hasSeasonCard);

// The player has a level that they have not looked at yet.
bool GetIsLevelUp(const Tables& tables, const StructUser& me);

// Three wins make an equipment chest, and three points three gem chests.
bool HasChest(const StructDream& dream);
void CreditBattle(Data& data, int wins, int factor, std::int64_t now);

// Only so many battles a day bring experience.
constexpr int BattleCountEachDay = 24;
bool IsUnderBattleLimit(const StructDream& dream);

float DayGone(std::int64_t now);  // the share of the game day that is over
