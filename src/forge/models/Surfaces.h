#pragma once
#include <functional>

#include "forge/models/ModelRecipeBook.h"

// Returns the distance between a point and a surface. It is negative inside.
using DistanceField = std::function<float(glm::vec3)>;

struct PlacedPrimitive {  // a geometric shape at its position in the model's rest pose
    const ModelPrimitive* primitive;
    int bone;
    glm::vec3 position;
    glm::vec3 colour;
    glm::quat rotation;

    // True for a Ball, Capsule, Ring or Box. Only these can blend with other primitives, and
    // ComputeDistance only works for them.
    bool IsSolid() const { return primitive->kind <= ModelPrimitive::Box; }
    glm::vec3 ToLocal(glm::vec3 p) const { return conjugate(rotation) * (p - position); }
    float ComputeDistance(glm::vec3 p) const;  // negative inside
    float GetBoundingRadius() const;
};

glm::vec3 ComputeGradient(const DistanceField& field, glm::vec3 p);
glm::vec3 ProjectOntoSurface(const DistanceField& field, glm::vec3 p);

// Returns the surface where the field is 0, within the box from `minCorner` to `maxCorner`.
// `cellSize` is the size of the triangles.
Mesh BuildSurfaceMesh(const DistanceField& field, glm::vec3 minCorner, glm::vec3 maxCorner,
                      float cellSize);
// Returns the mesh of a Ball, Capsule or Box, without normals. The mesh starts as a cube, each side
// of which is divided into `squareRowsPerSide` rows of squares; those of a Box always into three.
Mesh MakeBallCapsuleOrBoxMesh(const PlacedPrimitive& placedPrimitive, int squareRowsPerSide);
// Returns the mesh of a Ring, TurnedShape, Plate or Rope, with normals.
Mesh MakeSurfaceMesh(const PlacedPrimitive& placedPrimitive);
