#pragma once
#include <functional>

#include "engine/screen/3d/Mesh.h"

// Reduces the number of triangles: merges neighbouring vertices where the surface is flat and has
// one colour. `updateVertex` moves a merged vertex back onto the exact surface.
void SimplifyMesh(Mesh& mesh, float tolerance, const std::function<void(Vertex&)>& updateVertex);
