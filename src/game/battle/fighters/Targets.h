#pragma once
#include <cstdint>
#include <vector>

#include "engine/core/Transform.h"

class Character;

// All who live and fight against a fighter, and with it.
std::vector<Character*> FoesOf(const Character& fighter);
std::vector<Character*> FriendsOf(const Character& fighter);

// Whom a fighter goes for. Each answers with a network id, 0 for nobody, and searches the fighters
// in the order of their lists.

constexpr float unlimitedRange = 1000;  // farther than any room reaches

// The nearest enemy or player within a distance. Large ones draw more attention: one that is hardly
// farther than the last choice, by its own radius, takes its place.
std::uint64_t FoundEnemy(const Character& player, float minDistance);
std::uint64_t FoundPlayerNearest(const Character& enemy, float minDistance);
std::uint64_t FoundPlayerFarthest(const Character& enemy);

// The nearest of the other side. To the player boss nobody is too far.
std::uint64_t FindNearestFoe(const Character& fighter, float minDistance);

// Whether a player's attack would reach an enemy.
bool IsEnemyInRange(const Character& enemy, const Character& player);

// One frame of turning after a target: the farther off it is, the quicker.
void RotateToFollow(Transform& transform, const Transform& target, float speed);
