#pragma once
#include <string_view>
#include <vector>

#include "game/battle/fighters/HitAreas.h"

// Where shots and beams leave a fighter or its pet, as it stands now: one for each muzzle of that
// name. The first of them, or the fighter's own place when it has none.
std::vector<AttackOrigin> MuzzlesOf(const Object& body, std::string_view name);
std::vector<AttackOrigin> MuzzlesOf(const Character& character, std::string_view name);
AttackOrigin MuzzleOf(const Character& character, std::string_view name);
