#pragma once

// What players are told of chests, and what the game server keeps to.

constexpr int legendGuarantee = 30;  // moon chests to a legendary piece, at the latest
constexpr int wishGuarantee = 90;    // and to one of the suit that was wished for
constexpr int moonChestsEachDay = 5000;
constexpr int gemCasesEachDay = 300;
constexpr int winsForChest = 3;
constexpr int piecesInGifts = 7;  // of chests that are won or given

constexpr int rarePercent = 16;    // of the pieces in star chests
int EpicPercent(int playerLevel);  // likewise

// What moon chests cost, one or ten, for who holds some tickets: each pays for one.
struct MoonChestPrice {
    int moon = 0, tickets = 0;
    bool operator==(const MoonChestPrice&) const = default;
};
MoonChestPrice GetMoonChestPrice(bool isOneTime, int ticketsHeld);

// How many chests the wins are good for, opening one or all.
int ChestsForWins(int wins, bool allOpen);
