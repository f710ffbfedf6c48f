#pragma once
#include <functional>

#include "forge/models/ModelBook.h"

// From single forms to surfaces.

using DistanceField = std::function<float(glm::vec3)>;  // distance from a surface, negative inside

struct PlacedForm {  // in the model's rest pose
    const Primitive* form;
    int bone;
    glm::vec3 place, colour;
    glm::quat turn;

    bool IsSolid() const { return form->kind <= Primitive::Box; }  // only these have a distance
    glm::vec3 ToLocal(glm::vec3 p) const { return conjugate(turn) * (p - place); }
    float Distance(glm::vec3 p) const;
    float Reach() const;  // half the size of a cube around it, however it is turned
};

glm::vec3 Gradient(const DistanceField& field, glm::vec3 p);
glm::vec3 OntoSurface(const DistanceField& field, glm::vec3 p);

Mesh Polygonize(const DistanceField& field, glm::vec3 low, glm::vec3 high,
                float cell);                               // any field
Mesh MakeConvexMesh(const PlacedForm& form, int squares);  // a ball, pill or box
Mesh MakeSurfaceMesh(const PlacedForm& form);  // a ring, spin, plate or rope, with normals
