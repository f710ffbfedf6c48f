#pragma once
#include "game/data/TreasureNames.h"

// What a fighter rides. Treasures and equipment bring it.
enum class MountType { None, HORSE, CATCLOUD, WOLF = Found::MoonWolf, HEN = Found::HenRide };
