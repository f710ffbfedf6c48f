#pragma once
#include <glm/glm.hpp>

class Object;

// Some people of the dream, and some enemies, wear what players wear. Who does gets a dressed
// figure by the name of the object, which is an id; false for all others.
bool DressByName(Object& person);

// What the blade of such an enemy leaves in the air.
glm::vec3 SlashColourOf(const Object& enemy);
