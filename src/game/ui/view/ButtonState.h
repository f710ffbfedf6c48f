#pragma once
#include "game/ui/view/UiKit.h"

// Gives a button its text and colour: blue while it offers something, grey once that is done.
void SetButtonState(Rect& button, const std::string& text, bool isEnabled);
