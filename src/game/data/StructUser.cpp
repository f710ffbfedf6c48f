#include "game/data/StructUser.h"

StructUser::StructUser() : equipLook(itemSlotCount) {}
