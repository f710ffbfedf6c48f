#pragma once
#include "game/ui/view/UiKit.h"

// Shows an error message with a retry button in place of content that could not be loaded.
Rect& AddRetryButton(Rect& parent, std::function<void()> onRetry);
