#pragma once
#include <string>

#include "server/RandomSource.h"

// Paints a photo for an invented player or guild: the head of one of the game's creatures. Returns
// it as a JPEG file.
std::string PaintRandomPhoto(RandomSource& random);

std::string PaintBannedPhoto();  // paints the picture that replaces a banned photo
