#pragma once
#include "game/ui/view/UiKit.h"

// Makes the rectangle a small red tag, to stand on the corner of what it counts or praises.
Label& AddRedTag(Rect& rect);
