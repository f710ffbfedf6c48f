#pragma once
#include "engine/anim/StateMachine.h"
#include "game/battle/fighters/HitAreas.h"

bool IsInHitArea(const HitArea& area, const AttackOrigin& origin, const Character& defender);

// Returns whether an attack with this area hits the defender. For hits on players the server uses a
// slightly smaller area, because it does not know a player's position as exactly as the player's
// client.
bool IsSurelyHit(const HitArea& area, const AttackOrigin& origin, const Character& defender);
