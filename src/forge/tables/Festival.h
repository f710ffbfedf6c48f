#pragma once
#include "game/data/Promotion.h"
#include "game/data/Tables.h"

// Reads the current festival. Throws ContentError if `tables` does not contain one of its gifts.
PromotionActivity ReadFestival(const std::filesystem::path& file, const Tables& tables);
