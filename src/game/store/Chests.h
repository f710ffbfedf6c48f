#pragma once
#include <string>

#include "game/data/StructMe.h"

class Tables;

// What chests hold, cost and allow. The game server draws by these numbers, and players are told
// them.

constexpr int piecesInGifts = 7;  // of chests that are won or given
constexpr int moonGiftWeekday = 2,
              guildMoonGiftWeekday = 5;  // of the week: free gifts are moon chests

constexpr int rarePercent = 16;    // of the pieces in star chests
int EpicPercent(int playerLevel);  // likewise

// The star chests of the store open once a game day each; the first is free.
struct StarChest {
    int pieces;
    std::int64_t StructDream::*openedAt;
};
inline constexpr StarChest starChests[] = {
    {2, &StructDream::dream0}, {4, &StructDream::dream1},  {6, &StructDream::dream2},
    {8, &StructDream::dream3}, {10, &StructDream::dream4}, {12, &StructDream::dream5},
};
bool IsOpenedToday(const StructDream& dream, const StarChest& chest);
int CountFreeChests(const StructDream& dream, int medal);  // that wait in the store
void MarkOpened(StructDream& dream, const StarChest& chest, std::int64_t now);

constexpr int winChestIndex = 6;  // home's, the index of those that are won

// A moon chest holds one piece, epic or better.
constexpr int legendGuarantee = 30;  // chests to a legendary piece, at the latest
constexpr int wishGuarantee = 90;    // and to one of the suit that was wished for
constexpr int moonChestsEachDay = 5000;
int LegendPerMille(int chestsSinceLast);  // of the next chest
double LegendPercent();                   // in the long run, with the guarantee

// The chests to the next piece that is certain: 1 is the next one.
int ChestsToLegend(const StructDream& dream);
int ChestsToWish(const StructDream& dream);

// What moon chests cost, one or ten, for who holds some tickets: each pays for one.
struct MoonChestPrice {
    int moon = 0, tickets = 0;
    bool operator==(const MoonChestPrice&) const = default;
};
MoonChestPrice GetMoonChestPrice(bool isOneTime, int ticketsHeld);
constexpr int MoonChestCount(bool isOneTime) { return isOneTime ? 1 : 10; }

// Copies beyond a piece's highest level are paid back in dust, and nobody sells them.
bool IsMaxLevel(int count, int quality);
bool HasMaxLevelItem(const Tables& tables, const std::vector<StructItem>& items, int id,
                     ItemType type);

// Hundredths of gems of one quality. Several draws may bring several gems.
struct GemDraw {
    int quality, min, max;
};
struct GemCase {
    int draws;
    GemDraw draw;
};
inline constexpr GemCase gemCases[] = {{1, {3, 25, 40}}, {1, {4, 75, 90}}, {10, {4, 75, 90}}};
constexpr int gemCasesEachDay = 300;
constexpr int winGemChestIndex = 3;                           // the index of those that are won
constexpr GemDraw usualGems{3, 2, 5}, luckyGems{3, 80, 120};  // of home's gem chests
constexpr int luckyGemsPercent = 5;

// Where it is noted that the legendary piece of a level was claimed; nothing for other levels.
std::int32_t* GetLegendClaimFlag(StructLevelReward& claimed, int level);
