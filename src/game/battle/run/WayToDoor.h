#pragma once
#include <glm/glm.hpp>

class BattleScene;

// Where the stick must point to lead this peer's player out of the room; zero while the door is
// shut. Developers who set the stored value ConsoleWillWalk to 1 are led through the whole run.
glm::vec3 WayToDoor(const BattleScene& scene);
