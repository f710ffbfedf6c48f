#pragma once
#include "engine/screen/canvas/Label.h"

// Lets words be read over a battle, whoever fights below. Its width is in units.
void AddDarkOutline(Label& label, float width = 0.18f);

// White words on a coloured face have a rim of its deep colour.
Label& AddOutline(Label& label, Color background);
Color Darken(Color face);
