#pragma once
#include "engine/screen/canvas/Rect.h"

void OneClickRx(Rect& rect, TouchHandler action);  // ignores clicks for 300 ms after each one
void OnTap(Rect& rect, TouchHandler action);       // same as OneClickRx, with a tap sound

// Handles clicks on the dimmed background of a dialog or menu that was just opened. The second of
// two quick taps would close it, or press a button that the player has not read yet. All clicks in
// `rect` are therefore ignored at first.
void OnBackdropClick(Rect& rect, TouchHandler action);

// Returns whether the finger moved too far for a click, for example to go back or to steer. Large
// cards that offer a choice ignore such clicks.
bool IsSwipe(const TouchEvent& click);
