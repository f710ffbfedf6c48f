#pragma once
#include "engine/core/Transform.h"
#include "game/battle/fighters/Outfit.h"

// Positions and rotations of weapons relative to the bones that carry them. All weapon models point
// along +y.

void SetHandWeaponTransform(Transform& weapon, bool isStaff);
// The position depends on the weapon and the clothes.
void SetBackWeaponTransform(Transform& weapon, const EquippedItems& equipped, bool isLeft);

glm::quat QuaternionFromEuler(glm::vec3 degrees);  // rotates about z first, then x, then y
