#pragma once
#include "engine/screen/canvas/Rect.h"

// What waits on a screen pops up after some seconds, a little too large at first.
void PopIn(Rect& rect, double delay = 0);
