#pragma once
#include <functional>

#include "forge/models/ModelBook.h"

// From single forms to surfaces.

using Field = std::function<float(glm::vec3)>;  // distance from a surface, negative inside

struct PlacedForm {  // in the model's rest pose
    const Form* form;
    int bone;
    glm::vec3 place, colour;
    glm::quat turn;

    bool IsSolid() const { return form->kind <= Form::Box; }  // only these have a distance
    glm::vec3 ToLocal(glm::vec3 p) const { return conjugate(turn) * (p - place); }
    float Distance(glm::vec3 p) const;
    float Reach() const;  // half the size of a cube around it, however it is turned
};

glm::vec3 Gradient(const Field& field, glm::vec3 p);
glm::vec3 OntoSurface(const Field& field, glm::vec3 p);

Mesh NetOver(const Field& field, glm::vec3 low, glm::vec3 high, float cell);  // any field
Mesh Blow(const PlacedForm& form, int squares);                               // a ball, pill or box
Mesh Fold(const PlacedForm& form);  // a ring, spin, plate or rope, with normals
