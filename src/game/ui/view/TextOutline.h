#pragma once
#include "engine/screen/canvas/Label.h"

// Adds a dark outline to a text, so that it is readable over a battle or a bright page. `width` is
// in layout units.
void AddDarkOutline(Label& label, float width = 0.18f);

// Adds a white outline to a dark text, so that it is readable over pictures and progress bars.
Label& AddWhiteOutline(Label& label);

// Adds an outline to a white text. Its colour is a darker shade of the text's background.
Label& AddOutline(Label& label, Color background);
Color Darken(Color color);
