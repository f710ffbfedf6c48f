#pragma once
#include <string>

#include "game/store/Chests.h"

// Texts that explain to players what chests contain. They are created from the numbers that the
// game server uses to draw items.

std::string GetLegendOddsText();               // such as "6.8%", for each moon chest
std::string GetEpicOddsText(int playerLevel);  // two lines; it depends on the player's level

std::string StarChestRules(int playerLevel);
std::string MoonChestRules();
std::string GemCaseRules();
std::string WinChestRules(int playerLevel, bool hasSeasonCard);
std::string SevenDaysRules(int playerLevel);

// Returns how many chests the player must open at most until a legendary item and an item of the
// wished suit. The text contains a link for choosing that suit.
std::string MoonChestGuaranteeText(const StructDream& dream);
