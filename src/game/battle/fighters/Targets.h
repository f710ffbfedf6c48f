#pragma once
#include <cstdint>
#include <vector>

#include "engine/core/Transform.h"

class Character;

// Return all living opponents of a fighter, or all living fighters on its side.
std::vector<Character*> GetFoes(const Character& fighter);
std::vector<Character*> GetAllies(const Character& fighter);

// Functions that choose the target of a fighter. They return its network id, or 0 if there is none.
// Fighters are checked in the order of their lists.

constexpr float unlimitedRange = 1000;  // units; larger than any room

// Return the nearest enemy or player. `minDistance` is the maximum distance: the search starts with
// it and lowers it to the distance of the nearest fighter so far. Large fighters are preferred: a
// candidate replaces the previous choice even if it is farther away by less than its own radius.
std::uint64_t FoundEnemy(const Character& player, float minDistance);         // nearest enemy
std::uint64_t FoundPlayerNearest(const Character& enemy, float minDistance);  // nearest player
std::uint64_t FoundPlayerFarthest(const Character& enemy);                    // farthest player

// Returns the nearest opponent. `minDistance` is the maximum distance for players; other fighters
// find opponents at any distance.
std::uint64_t FindNearestFoe(const Character& fighter, float minDistance);

// Returns whether a player's attack would reach an enemy.
bool IsEnemyInRange(const Character& enemy, const Character& player);

// Turns towards a target, for one frame. The speed depends on the angle to the target.
void RotateToFollow(Transform& transform, const Transform& target, float speed);
