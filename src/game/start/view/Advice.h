#pragma once
#include "game/ui/view/UiKit.h"

// What the law wants every player to read before a game: about playing in measure, and for which
// age this one is. At the foot of the first scenes.
void ShowAdvice(Rect& background);
