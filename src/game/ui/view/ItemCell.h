#pragma once
#include "game/ui/view/UiKit.h"

// Shows a thing that players own: its picture in a frame of its quality, and at the corner a tag,
// such as its level or how many there are. Called again, the cell shows another. Returns the
// picture.
Image& ShowItemCell(Rect& cell, const std::string& picture, int quality,
                    const std::string& tag = "");

void ShowEmptyCell(Rect& cell);  // room for a thing
