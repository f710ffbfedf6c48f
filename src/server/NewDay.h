#pragma once
#include "server/PlayerRecords.h"

// Each game day brings new offers and gifts, and its counters begin anew.
void BeginDay(PlayerRecord& player, std::int64_t now, const ChestPieces& pieces,
              const PromotionActivity& festival);

// A festival may get other words while it runs. What a player has taken stays so.
void RenewWords(PromotionActivity& running, const PromotionActivity& festival);
