#pragma once
#include "game/data/Relationship.h"
#include "game/ui/view/UiKit.h"

// Turns the rectangle into a heart button with which the player likes somebody, or removes the
// like. It is hidden for friends: they can only be removed elsewhere, after a confirmation.
// `relationship` must be up to date, because other screens then show it, too.
void AddLikeHeart(Rect& rect, int user, RelationshipType relationship);
