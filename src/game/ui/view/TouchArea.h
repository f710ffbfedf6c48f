#pragma once
#include "engine/screen/canvas/Rect.h"

// Lets a small button be hit within 7 mm, while its picture stays as it is. `pivot` is the point of
// the button that the larger area keeps: {0, 0.5f} lets it grow to the right alone.
void ExpandHitArea(Rect& button, glm::vec2 pivot = glm::vec2(0.5f));
