#pragma once
#include "forge/models/ModelRecipeBook.h"

// The bones and meshes that GenerateModel creates from a recipe, in the rest pose.
struct GeneratedModel {
    std::vector<Bone> bones;
    std::map<std::string, Mesh> layerMeshes;  // the keys are layers, such as "hair"
    float scale = 1;  // scale factor that has been applied to the bones and meshes
};

// Throws ContentError if the recipe contains a mistake.
GeneratedModel GenerateModel(const Palette& palette, const ModelRecipe& recipe);
