#pragma once
#include "engine/screen/canvas/Label.h"

// Lets words be read over a battle, whoever fights below. Its width is in units.
void AddDarkRim(Label& label, float width = 0.18f);
