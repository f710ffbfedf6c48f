#pragma once
#include "engine/screen/canvas/Rect.h"

void OneClickRx(Rect& rect, TouchHandler action);  // ignores clicks for 300 ms after each one
void OnTap(Rect& rect, TouchHandler action);       // same as OneClickRx, with a tap sound

// Handles clicks on `rect`, such as the dimmed background of a dialog that was just opened. At
// first, all clicks inside `rect` are ignored, also those on buttons. Otherwise, players who tap
// twice to open the dialog would close it with the second tap, or press a button that they have not
// read yet.
void OnBackdropClick(Rect& rect, TouchHandler action);

// Returns whether the finger has moved too far for a click, for example because the player steers.
bool IsSwipe(const TouchEvent& click);
