#pragma once
#include "game/data/Promotion.h"
#include "game/data/Tables.h"

// What is celebrated now. Its gifts must be in the tables.
PromotionActivity ReadFestival(const std::filesystem::path& file, const Tables& tables);
