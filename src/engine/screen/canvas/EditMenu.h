#pragma once
#include "engine/screen/canvas/Rect.h"

// An entry of the menu with cut, copy and paste. The menu appears next to a text field, because
// phones have no keys for these commands.
struct EditMenuItem {
    std::string name;
    std::function<void()> onClick;
};
Rect& ShowEditMenu(const Rect& field, std::vector<EditMenuItem> items);
