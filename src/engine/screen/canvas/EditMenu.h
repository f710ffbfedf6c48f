#pragma once
#include "engine/screen/canvas/Rect.h"

// An entry of the menu with cut, copy and paste, which appears next to a text field.
struct EditMenuItem {
    std::string name;
    std::function<void()> onClick;
};
Rect& ShowEditMenu(const Rect& field, std::vector<EditMenuItem> items);
