#pragma once
#include "engine/screen/canvas/Rect.h"

// Gives the rectangle a click handler that hears only the first click of any 300 ms.
void OneClickRx(Rect& rect, TouchHandler action);
