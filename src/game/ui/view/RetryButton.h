#pragma once
#include "game/ui/view/UiKit.h"

// In the place of what could not be fetched: says so, and has a button that tries again.
Rect& AddRetry(Rect& place, std::function<void()> onRetry);
