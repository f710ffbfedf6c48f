#pragma once
#include "engine/screen/canvas/Image.h"
#include "game/photos/Cos.h"

struct Bitmap;

// When called again before the first photo has arrived, only the last one is shown. Until then,
// and for players without a photo, the image is an empty frame.
void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type);  // shows a photo

// Decodes a photo for RemoteImageLoader. Returns null if the bytes are not an image.
std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes);
