#pragma once
#include <span>
#include <vector>

#include "engine/core/Transform.h"

class NavMesh;

// Moves an object on the navigation mesh. Other code sets the public fields except `velocity`, and
// MoveNavAgents moves the object's Transform, which must be added before this component. It can
// take a few steps until a new destination has an effect.
class NavAgent final : public Component {
public:
    explicit NavAgent(Object& object);

    glm::vec3 destination{};
    float radius = 0.5f;
    float speed = 3;        // units per second
    bool isEnabled = true;  // if false, the agent does not move, and others ignore it
    bool isStopped = true;
    bool isFrozen = false;  // if true, the agent does not walk, even if `isStopped` is false
    bool isPushable = true;

    // Set by MoveNavAgents: how the agent walks, without pushes, in units per second.
    glm::vec3 velocity{};

    Transform& transform;

private:
    friend void MoveNavAgents(const NavMesh&, std::span<NavAgent* const>, float);
    glm::vec3 GetPositionAfterStep(const NavMesh& mesh, const glm::vec3& from, float maxDistance);

    std::vector<glm::vec3> path;  // the remaining corners, then the goal
    glm::vec3 pathDestination{}, previousPosition{};
    int stepsSincePathfinding = 0;
};

// Moves all agents of a room by one step. If two agents are at the same position, their order
// decides to which side each of them is pushed.
void MoveNavAgents(const NavMesh& mesh, std::span<NavAgent* const> agents, float seconds);
