#pragma once
#include "engine/screen/canvas/Image.h"
#include "game/photos/Cos.h"

struct Bitmap;

// Shows a player's photo in an image, which may be asked for another before the first has come:
// only the last is shown. Until then, and for players without one, it is an empty frame.
void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type);

// For the RemoteImageLoader of a client.
std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes);
