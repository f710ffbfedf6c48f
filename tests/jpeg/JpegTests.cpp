#include <doctest/doctest.h>
#include <turbojpeg.h>

#include "engine/jpeg/Jpeg.h"

// Returns an image that is twice as wide as high, and dark except for its top left quarter.
static RgbImage MakePhoto() {
    RgbImage photo{64, 32, std::vector<unsigned char>(3 * 64 * 32)};
    for (int y = 0; y < 16; ++y) std::fill_n(&photo.rgb[3 * 64 * std::size_t(y)], 3 * 32, 255);
    return photo;
}

// Encodes the photo as a JPEG file with this EXIF orientation. The stored pixels are not rotated.
static std::string EncodeRotatedJpeg(const RgbImage& photo, char exifOrientation) {
    using namespace std::string_literals;
    const std::string exifData = "Exif\0\0MM\0\x2a\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0"s +
                                 exifOrientation + "\0\0\0\0\0\0"s;
    const auto length = static_cast<char>(exifData.size() + 2);
    std::string file = EncodeJpeg(photo);
    return file.insert(2, "\xff\xe1\0"s + length + exifData);
}

TEST_CASE("photos are rotated by their EXIF orientation") {
    const struct {
        char exifOrientation;
        bool isLightSideRight, isLightSideBottom;  // in the decoded photo
    } cases[] = {{1, false, false}, {2, true, false}, {3, true, true}, {4, false, true},
                 {5, false, false}, {6, true, false}, {7, true, true}, {8, false, true}};
    for (const auto& [exifOrientation, isRight, isLow] : cases) {
        CAPTURE(int(exifOrientation));
        const auto photo = DecodeJpeg(EncodeRotatedJpeg(MakePhoto(), exifOrientation));
        REQUIRE(photo);
        CHECK((photo->width > photo->height) == (exifOrientation < 5));
        const int x = photo->width * (isRight ? 3 : 1) / 4, y = photo->height * (isLow ? 3 : 1) / 4;
        CHECK(photo->rgb[3 * (std::size_t(y) * photo->width + x)] > 200);
        const int otherX = photo->width - 1 - x;
        CHECK(photo->rgb[3 * (std::size_t(y) * photo->width + otherX)] < 50);
    }
}

TEST_CASE("a photo is cropped to a square at its centre") {
    // The decoded photo is 32 wide and 64 high, and light at the top right.
    const std::string rotatedFile = EncodeRotatedJpeg(MakePhoto(), 6);
    const auto square = DecodeSquareJpeg(rotatedFile, 16);
    REQUIRE(square);
    CHECK(square->width == 16);
    CHECK(square->height == 16);
    const auto getLight = [&](int x, int y) { return square->rgb[3 * (std::size_t(y) * 16 + x)]; };
    CHECK(getLight(12, 3) > 200);
    CHECK(getLight(3, 3) < 50);
    CHECK(getLight(12, 12) < 50);
    CHECK(DecodeSquareJpeg(rotatedFile, 1000)->width == 32);
}

TEST_CASE("photos can be decoded at a smaller size, and broken ones are rejected") {
    const std::string file = EncodeRotatedJpeg(MakePhoto(), 6);
    const auto small = DecodeJpeg(file, 8);
    REQUIRE(small);
    CHECK(small->width == 8);
    CHECK(small->height == 16);
    CHECK(DecodeJpeg(file, 0, 64 * 32));
    CHECK(!DecodeJpeg(file, 0, 64 * 32 - 1));
    CHECK(!DecodeJpeg("no photo"));
    // A truncated file must not crash the decoder.
    for (std::size_t length = 0; length < file.size(); ++length)
        DecodeJpeg(std::string_view(file).substr(0, length));
}

TEST_CASE("progressive JPEG photos are decoded, but not those with thousands of scans") {
    const RgbImage scene = MakePhoto();
    const tjhandle writer = tjInitCompress();
    unsigned char* jpegBytes = nullptr;
    unsigned long size = 0;
    tjCompress2(writer, scene.rgb.data(), scene.width, 0, scene.height, TJPF_RGB, &jpegBytes, &size,
                TJSAMP_420, 90, TJFLAG_PROGRESSIVE);
    const std::string photo(reinterpret_cast<char*>(jpegBytes), size);
    tjFree(jpegBytes);
    tjDestroy(writer);
    const std::size_t maxPixels = std::size_t(20) * 64 * 32;
    CHECK(DecodeJpeg(photo, 0, maxPixels));

    const std::size_t lastScan = photo.rfind("\xff\xda"), end = photo.size() - 2;
    std::string manyScans = photo.substr(0, end);
    for (int i = 0; i < 5'000; ++i) manyScans += photo.substr(lastScan, end - lastScan);
    CHECK(!DecodeJpeg(manyScans + photo.substr(end), 0, maxPixels));
    // Data after the end of the image is ignored, even if it looks like more scans.
    CHECK(DecodeJpeg(photo + manyScans, 0, maxPixels));
}
