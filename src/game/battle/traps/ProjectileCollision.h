#pragma once
#include <glm/glm.hpp>

class Level;

// Returns whether a projectile at this position hits a wall or an obstacle. Over the gaps between
// islands nothing blocks it.
bool IsProjectileBlocked(const Level& level, glm::vec3 position);

// Distance in units that the walkable ground keeps from the obstacles on it.
constexpr float obstacleMargin = 0.5f;
