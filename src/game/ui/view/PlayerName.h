#pragma once
#include "engine/screen/canvas/Label.h"

// Shows a text that a player has written: on one line, cut off if it is too long, and without
// interpreting it as markup. The label's rectangle must have its final size.
void SetTruncatedText(Label& label, std::string_view playerText, bool isSparkling = false);

// Shows a player's name like SetTruncatedText. If the player has no name yet, a placeholder is
// shown.
void ShowPlayerName(Label& label, const std::string& name, bool isSparkling = false);
