#pragma once
#include "engine/anim/Machine.h"
#include "game/battle/fighters/HitAreas.h"

// Whether a blow of this shape lands on the defender.
bool Reaches(const Area& area, const Spot& from, const Character& defender);
