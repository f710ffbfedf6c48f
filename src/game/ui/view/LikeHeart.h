#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/UiKit.h"

// Makes the rectangle a heart by which the player likes another, and takes it back. Friends have
// none: they part elsewhere, when asked.
void AddLikeHeart(Rect& rect, int user, RelationshipType relationship);
