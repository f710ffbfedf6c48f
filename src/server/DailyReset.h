#pragma once
#include "server/PlayerRecords.h"

// Starts a new game day for the player if they are still in an earlier one: resets all daily
// counters and creates new offers and gifts.
void ResetDaily(PlayerRecord& player, std::int64_t now, const LootTable& lootTable,
                const PromotionActivity& festival);

// Replaces the texts of a festival that the player already takes part in with the current ones.
// Keeps which rewards the player has claimed.
void UpdateFestivalTexts(PromotionActivity& playerFestival, const PromotionActivity& festival);
