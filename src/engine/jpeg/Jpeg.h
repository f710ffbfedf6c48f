#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The pixels of a photo, row by row from top to bottom. Each pixel has three bytes: red, green and
// blue.
struct RgbImage {
    int width = 0, height = 0;
    std::vector<unsigned char> rgb;
};

// Decodes a JPEG photo and rotates it as its Exif orientation demands. To save time, a large photo
// is reduced while it is decoded, but its shorter side keeps at least `minSide` pixels; 0 means the
// full size. Returns nothing if the file is not a valid JPEG image or has more than `maxPixels`
// pixels. The pixels of a progressive JPEG count once for each scan.
std::optional<RgbImage> DecodeJpeg(std::string_view file, int minSide = 0,
                                   std::size_t maxPixels = 1 << 30);

// Both functions return the middle of the photo as a square that is at most `maxSide` pixels wide.
std::optional<RgbImage> DecodeSquareJpeg(std::string_view file, int maxSide,
                                         std::size_t maxPixels = 1 << 30);
RgbImage CropToSquare(const RgbImage& photo, int maxSide);

std::string EncodeJpeg(const RgbImage& photo, int quality = 90);
