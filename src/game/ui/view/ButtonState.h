#pragma once
#include "game/ui/view/UiKit.h"

// Sets the text of a button and enables it (blue) or disables it (grey).
void SetButtonState(Rect& button, const std::string& text, bool isEnabled);
