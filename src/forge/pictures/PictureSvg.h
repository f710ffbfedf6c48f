#pragma once
#include <functional>

#include "forge/pictures/PictureRecipe.h"

// Returns the SVG code of an icon, or an empty string if there is no icon of this name. The icon is
// 512 units wide and high, and its colour is written as "currentColor".
using IconFinder = std::function<std::string(const std::string& name)>;

std::string ToSvg(const PictureRecipe& recipe, const PictureDefinition& picture,
                  const IconFinder& icons);
