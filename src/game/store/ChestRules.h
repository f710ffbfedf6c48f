#pragma once
#include <string>

#include "game/store/Chests.h"

// Texts that explain to players what chests contain.

std::string GetLegendItemOddsText();  // for legendary items in moon chests, such as "6.8%"
// two lines with the probability of epic items in star chests, which depends on the player's level
std::string GetEpicItemOddsText(int playerLevel);

std::string GetStarChestRulesText(int playerLevel);
std::string GetMoonChestRulesText();
std::string GetGemCaseRulesText();  // a gem case is a chest with gem fragments
std::string GetWinChestRulesText(int playerLevel, bool hasSeasonCard);
std::string GetFirstWeekGiftRulesText(int playerLevel);

// Returns a text that says after how many moon chests, at the latest, the player gets a legendary
// item, and one of the suit that they have wished for. The text contains a link for choosing that
// suit.
std::string GetMoonChestGuaranteeText(const StructDream& dream);
