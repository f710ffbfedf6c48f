#pragma once
#include "engine/records/Enum.h"

ENUM(BuffNameType, NONE, FIRE, SPEEDDOWN, ATTACKDOWN, DEFENSEDOWN, STONE, POISON, FIREBIRD, ROT)
