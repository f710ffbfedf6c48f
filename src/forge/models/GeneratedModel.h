#pragma once
#include "forge/models/ModelBook.h"

// A recipe made into skin and bones, in the rest pose with its feet on the ground.
struct GeneratedModel {
    std::vector<Bone> bones;
    std::map<std::string, Mesh> layers;
    float size = 1;
};

GeneratedModel GenerateModel(const Palette& palette,
                             const ModelRecipe& recipe);  // throws ContentError
