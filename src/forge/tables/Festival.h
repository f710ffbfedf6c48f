#pragma once
#include "game/data/Promotion.h"
#include "game/data/Tables.h"

// Reads the current festival. Throws ContentError if any of its gifts is missing in `tables`.
PromotionActivity ReadFestival(const std::filesystem::path& file, const Tables& tables);
