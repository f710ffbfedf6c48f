#pragma once
#include <string_view>
#include <vector>

#include "game/battle/fighters/HitAreas.h"

// MuzzlesOf returns where projectiles and beams of a fighter or pet start at the moment: one origin
// for each muzzle of that name. MuzzleOf returns the first of them, or the fighter's own position
// if there is none.
std::vector<AttackOrigin> MuzzlesOf(const Object& body, std::string_view name);
std::vector<AttackOrigin> MuzzlesOf(const Character& character, std::string_view name);
AttackOrigin MuzzleOf(const Character& character, std::string_view name);
