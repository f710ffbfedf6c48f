#pragma once
#include "game/ui/view/UiKit.h"

// Turns the rectangle into a small red tag with a text, such as a count, for the corner of another
// element.
Label& AddRedTag(Rect& rect);
