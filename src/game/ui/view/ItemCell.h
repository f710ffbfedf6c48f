#pragma once
#include "game/ui/view/UiKit.h"

// Shows an item in a cell: its picture in a frame that depends on its quality and, in a corner, an
// optional tag, such as its level or count. Can be called again to show another item. Returns the
// picture.
Image& ShowItemCell(Rect& cell, const std::string& picture, int quality,
                    const std::string& tag = "");

void ShowEmptyCell(Rect& cell);
