#pragma once
#include "engine/screen/canvas/Rect.h"

// Enlarges the touch area of a small button to 7 mm, without changing its picture. `pivot` is the
// point of the button that the larger area shares with it: with {0, 0.5f}, the area does not grow
// to the left.
void ExpandHitArea(Rect& button, glm::vec2 pivot = glm::vec2(0.5f));
