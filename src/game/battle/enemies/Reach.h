#pragma once
#include "engine/anim/Machine.h"
#include "game/battle/fighters/HitAreas.h"

// Whether a blow of this shape lands on the defender.
bool IsInHitArea(const HitArea& area, const AttackOrigin& from, const Character& defender);

// The same for a blow on a player: its client sees where that is. A server that looks on is sure
// only of what lies well inside.
bool IsSurelyHit(const HitArea& area, const AttackOrigin& from, const Character& defender);
