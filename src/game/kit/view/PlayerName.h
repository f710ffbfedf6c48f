#pragma once
#include "engine/screen/canvas/Label.h"

// Shows a player's name in a label whose rectangle has its size: on one line, cut when it is too
// long, and never taken for markup. Owners of a season card sparkle. Some have none yet.
void ShowPlayerName(Label& label, const std::string& name, bool isSparkling = false);
