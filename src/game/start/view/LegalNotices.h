#pragma once
#include "game/ui/view/UiKit.h"

// Shows the notices that the law requires, at the bottom of the loading and sign-in screens: the
// advice on healthy gaming, the game's registration numbers and the age rating.
void ShowLegalNotices(Rect& background);
