#pragma once
#include <glm/glm.hpp>

class Level;

// Returns whether a projectile at this position hits a wall or an obstacle. In rooms whose floor
// does not consist of tiles, it can fly over gaps.
bool IsProjectileBlocked(const Level& level, glm::vec3 position);

// Distance in units that the walkable ground keeps from the obstacles on it.
constexpr float obstacleMargin = 0.5f;
