#pragma once
#include "engine/screen/canvas/Label.h"

// Shows what a player has written in a label whose rectangle has its size: on one line, cut when it
// is too long, and never taken for markup.
void SetTruncatedText(Label& label, std::string_view written, bool isSparkling = false);

// The same for a player's name. Owners of a season card sparkle. Some have none yet.
void ShowPlayerName(Label& label, const std::string& name, bool isSparkling = false);
