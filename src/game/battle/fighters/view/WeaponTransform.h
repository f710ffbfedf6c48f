#pragma once
#include "engine/core/Transform.h"
#include "game/battle/fighters/Look.h"

// How weapons sit on the bones that carry them. All weapon models point along +y.

void SetHandWeaponTransform(Transform& weapon, bool isStaff);
// Long pieces, capes and helmets push it away from the back.
void SetBackWeaponTransform(Transform& weapon, const EquippedItems& worn, bool isLeft);

glm::quat FromEuler(glm::vec3 degrees);  // turned about z first, then x, then y
