#pragma once
#include "game/ui/view/UiKit.h"

// Sets the text of a button and its colour: blue if it is enabled, otherwise grey. Taps on a
// disabled button still call its handler.
void SetButtonState(Rect& button, const std::string& text, bool isEnabled);
