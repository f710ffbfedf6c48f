#pragma once
#include "game/ui/view/NetImage.h"

class Rect;
struct StructUser;

// Shows the first photo of a player, or their figure if they have no photo.
void ShowProfileImage(Rect& frame, const StructUser& user, ImageType size);
