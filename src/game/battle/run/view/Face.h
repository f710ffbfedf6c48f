#pragma once
#include "game/data/StructUser.h"
#include "game/kit/view/NetImage.h"

class Rect;

// Shows a player who was in the battle: their first photo, or without one their figure.
void ShowProfileImage(Rect& frame, const StructUser& user, ImageType size);
