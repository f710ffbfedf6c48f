#pragma once
#include <functional>

#include "engine/screen/3d/Mesh.h"

// Merges neighbouring corners where the surface is flat and of one colour. `settle` moves a merged
// corner back onto the true surface.
void Simplify(Mesh& mesh, float tolerance, const std::function<void(Vertex&)>& settle);
