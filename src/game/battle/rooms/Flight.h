#pragma once
#include <glm/glm.hpp>

class Level;

// Whether something that flies there meets a wall or what stands in the room. Over a gap between
// islands there is nothing to meet.
bool IsBlocked(const Level& level, glm::vec3 place);

// From the edge of the ground to what stands there.
constexpr float obstacleMargin = 0.5f;
