#pragma once
#include "server/PlayerRecords.h"

// Starts a new game day for the player if they are still in an earlier one. Also starts a new
// season of ranked duels, or a new festival, if there is one.
void ResetDailyCounters(PlayerRecord& player, std::int64_t now, const LootTable& lootTable,
                        const PromotionActivity& festival);

// Updates the rewards and texts of a festival in which the player already takes part. The rewards
// that the player has claimed stay claimed.
void UpdateFestivalTexts(PromotionActivity& playerFestival, const PromotionActivity& festival);
