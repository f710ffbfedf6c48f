#pragma once
#include "server/PlayerRecords.h"

// Starts a new game day for the player if they are still in an earlier one. New seasons of ranked
// duels and new festivals only start together with a new day.
void ResetDailyCounters(PlayerRecord& player, std::int64_t now, const LootTable& lootTable,
                        const PromotionActivity& festival);

// Updates the title and the offers if the player already has this festival. Offers that the player
// has claimed stay claimed.
void UpdateFestivalTexts(PromotionActivity& playerFestival, const PromotionActivity& festival);
