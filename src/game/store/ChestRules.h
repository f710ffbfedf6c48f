#pragma once
#include <string>

#include "game/store/Chests.h"

// What players are told of chests, in the numbers by which the game server draws.

std::string LegendOdds();               // "6.8%", of each moon chest
std::string EpicOdds(int playerLevel);  // two lines: it grows with the level

std::string StarChestRules(int playerLevel);
std::string MoonChestRules();
std::string GemCaseRules();
std::string WinChestRules(int playerLevel, bool hasSeasonCard);
std::string SevenDaysRules(int playerLevel);

// How far it is to the pieces that are certain. Its link leads to the wish.
std::string MoonChestGuaranteeText(const StructDream& dream);
