#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The pixels of a photo row by row, the highest first: red, green and blue.
struct Pixels {
    int width = 0, height = 0;
    std::vector<unsigned char> rgb;
};

// Upright, as its camera has noted. Of a large one, pixels are left out as long as the shorter side
// keeps that many, which saves most of the time; 0 leaves all. Nothing comes of bytes that are no
// JPEG picture, or of one with more pixels than `most`. One that becomes finer as it loads has them
// anew each time, and takes as long.
std::optional<Pixels> DecodeJpeg(std::string_view file, int minSide = 0,
                                 std::size_t maxPixels = 1 << 30);

// Its middle, as a square that is at most `side` wide.
std::optional<Pixels> DecodeSquareJpeg(std::string_view file, int side, std::size_t most = 1 << 30);
Pixels CropToSquare(const Pixels& photo, int side);

std::string EncodeJpeg(const Pixels& photo, int quality = 90);
