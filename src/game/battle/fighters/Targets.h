#pragma once
#include <cstdint>
#include <vector>

#include "engine/core/Transform.h"

class Character;

// GetFoes returns the living enemies for a player, and the living players for an enemy. GetAllies
// does the opposite, so its result includes the fighter itself.
std::vector<Character*> GetFoes(const Character& fighter);
std::vector<Character*> GetAllies(const Character& fighter);

// Functions that choose the target of a fighter. They return its network id, or 0 if there is none.
// If several fighters are equally suitable, their order in `Fighters::listEnemy` or
// `Fighters::listPlayer` decides.

constexpr float unlimitedRange = 1000;  // units; larger than any room

// Return the nearest enemy or player. `minDistance` is the search radius: fighters who are
// completely outside it are ignored. Large fighters are preferred: a candidate replaces the
// previous choice even if the candidate is farther away, as long as the difference is less than the
// candidate's radius.
std::uint64_t FoundEnemy(const Character& player, float minDistance);
std::uint64_t FoundPlayerNearest(const Character& enemy, float minDistance);

std::uint64_t FoundPlayerFarthest(const Character& enemy);

// Returns the nearest enemy for a player, and the nearest player for an enemy. `minDistance` is the
// search radius of players; enemies find players at any distance.
std::uint64_t FindNearestFoe(const Character& fighter, float minDistance);

// Returns whether an enemy is within a player's attack range, in any direction.
bool IsEnemyInRange(const Character& enemy, const Character& player);

// Turns towards a target, for one frame. The speed depends on the angle to the target.
void RotateToFollow(Transform& transform, const Transform& target, float speed);
