#pragma once
#include "engine/screen/canvas/Image.h"
#include "game/photos/Cos.h"

struct Bitmap;

// Shows a photo. The image is a pale silhouette until the photo has arrived, and for players
// without a photo. If this is called again before the first photo has arrived, only the last one is
// shown.
void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type);

// Decodes a downloaded photo. Returns null if the bytes are not an image, or are a JPEG with too
// many pixels.
std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes);
