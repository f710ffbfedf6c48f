#pragma once
#include <vector>

#include "engine/screen/canvas/Geometry.h"

// These functions return the edge of a shape as points, counterclockwise, for Painter::DrawShape
// and Painter::DrawRing.
std::vector<glm::vec2> MakeRoundedBox(const Box& box, float radius, int stepsPerCorner);
int GetStepsPerCorner(float radius);  // number of steps with which a corner looks round
std::vector<glm::vec2> MakeCircle(glm::vec2 middle, float radius);
// The part of a box that the hand of a clock has passed. `fraction` 1 is a full turn. The first
// point is the middle of the box.
std::vector<glm::vec2> MakePieSliceOfBox(const Box& box, float fraction);
