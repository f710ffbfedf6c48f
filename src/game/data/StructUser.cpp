#include "game/data/StructUser.h"

#include "game/data/AchievementItem.h"
#include "game/data/TreasureRows.h"

StructUser::StructUser() : equipLook(itemSlotCount) {}
StructUser::~StructUser() = default;
