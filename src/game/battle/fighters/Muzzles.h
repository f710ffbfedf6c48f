#pragma once
#include <string_view>
#include <vector>

#include "game/battle/fighters/HitAreas.h"

// Returns where projectiles and beams of a fighter or pet start at the moment: one origin for each
// muzzle of that name.
std::vector<AttackOrigin> FindMuzzles(const Object& object, std::string_view name);
std::vector<AttackOrigin> FindMuzzles(const Character& character, std::string_view name);
// Returns the first muzzle of that name, or the fighter's own position if there is none.
AttackOrigin FindMuzzle(const Character& character, std::string_view name);
