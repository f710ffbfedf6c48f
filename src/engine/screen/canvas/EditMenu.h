#pragma once
#include "engine/screen/canvas/Rect.h"

// What fingers can do with a text, as they have no keys for it: a row of words above the field.
struct EditMenuItem {
    std::string name;
    std::function<void()> choose;
};
Rect& ShowEditMenu(const Rect& field, std::vector<EditMenuItem> items);
