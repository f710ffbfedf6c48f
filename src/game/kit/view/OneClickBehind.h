#pragma once
#include "engine/screen/canvas/Rect.h"

// Hears clicks on the dimmed screen behind what a tap has just opened. Of two quick taps, the
// second falls there: it closes nothing.
void OneClickBehind(Rect& rect, TouchHandler action);
