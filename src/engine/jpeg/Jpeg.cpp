#include "engine/jpeg/Jpeg.h"

#include <turbojpeg.h>

#include <algorithm>
#include <cmath>
#include <memory>

using Codec = std::unique_ptr<void, int (*)(tjhandle)>;

// Reads a number. Its lowest byte comes first if `isLittleEndian` is true, otherwise its highest
// byte. Returns 0 if the number would be beyond the end of `file`.
static unsigned ReadNumberAt(std::string_view file, std::size_t offset, std::size_t bytes,
                             bool isLittleEndian) {
    if (offset > file.size() || file.size() - offset < bytes) return 0;
    unsigned number = 0;
    for (std::size_t i = 0; i < bytes; ++i) {
        const auto byte =
            static_cast<unsigned char>(file[offset + (isLittleEndian ? bytes - 1 - i : i)]);
        number = number << 8 | byte;
    }
    return number;
}

// Returns the orientation from the Exif data, or 1 if it is missing. The data starts with a TIFF
// header, which contains the offset of a list with entries of 12 bytes.
static unsigned ReadExifOrientation(std::string_view exifData) {
    constexpr unsigned orientation = 0x112;
    const bool isLittleEndian = exifData.starts_with("II");
    const std::size_t listOffset = ReadNumberAt(exifData, 4, 4, isLittleEndian);
    const unsigned count = ReadNumberAt(exifData, listOffset, 2, isLittleEndian);
    for (unsigned i = 0; i < count; ++i) {
        const std::size_t entryOffset = listOffset + 2 + std::size_t(12) * i;
        if (ReadNumberAt(exifData, entryOffset, 2, isLittleEndian) == orientation)
            return ReadNumberAt(exifData, entryOffset + 8, 2, isLittleEndian);
    }
    return 1;
}

// Returns how the camera was held, as the Exif orientation (1: upright). The Exif data is in one of
// the sections before the image data. Each section starts with the byte 0xff, its kind and its
// length.
static unsigned FindExifOrientation(std::string_view file) {
    constexpr std::string_view exifSignature("Exif\0\0", 6);
    for (std::size_t offset = 2; ReadNumberAt(file, offset, 1, false) == 0xff;) {
        const unsigned sectionKind = ReadNumberAt(file, offset + 1, 1, false);
        const unsigned length = ReadNumberAt(file, offset + 2, 2, false);
        if (sectionKind == 0xda || length < 2) break;  // start of the image, or an invalid file
        const std::string_view content = file.substr(std::min(offset + 4, file.size()), length - 2);
        if (sectionKind == 0xe1 && content.starts_with(exifSignature))
            return ReadExifOrientation(content.substr(exifSignature.size()));
        offset += 2 + length;
    }
    return 1;
}

// Counts the scans of a progressive JPEG file. Each scan adds detail to the whole image, and takes
// as long to decode as a complete image even if it has only a few bytes. Like the decoder, this
// function skips bytes between the sections.
static std::size_t CountScans(std::string_view file) {
    std::size_t scans = 0;
    for (std::size_t offset = 2; (offset = file.find('\xff', offset)) != file.npos;) {
        const unsigned sectionKind = ReadNumberAt(file, ++offset, 1, false);
        if (sectionKind == 0xd9) break;  // end of the image
        const bool hasLength = sectionKind >= 0xc0 && sectionKind != 0xff &&
                               (sectionKind < 0xd0 || sectionKind > 0xd8);
        if (hasLength) offset += 1 + ReadNumberAt(file, offset + 1, 2, false);
        scans += sectionKind == 0xda;
    }
    return scans;
}

static RgbImage RotateUpright(RgbImage photo, unsigned orientation) {
    if (orientation < 2 || orientation > 8) return photo;
    const bool isSideways = orientation > 4;
    RgbImage rotated{
        isSideways ? photo.height : photo.width, isSideways ? photo.width : photo.height, {}};
    rotated.rgb.resize(photo.rgb.size());
    const int right = photo.width - 1, bottom = photo.height - 1;
    unsigned char* target = rotated.rgb.data();
    for (int y = 0; y < rotated.height; ++y)
        for (int x = 0; x < rotated.width; ++x, target += 3) {
            const int columns[] = {right - x, right - x, x, y, y, right - y, right - y};
            const int rows[] = {y, bottom - y, bottom - y, x, bottom - x, bottom - x, x};
            const std::size_t source =
                std::size_t(rows[orientation - 2]) * photo.width + columns[orientation - 2];
            std::copy_n(&photo.rgb[3 * source], 3, target);
        }
    return rotated;
}

static std::optional<RgbImage> Decode(std::string_view file, int minSide, std::size_t maxPixels) {
    const Codec reader{tjInitDecompress(), tjDestroy};
    const auto* bytes = reinterpret_cast<const unsigned char*>(file.data());
    RgbImage photo;
    int sampling = 0, colourSpace = 0;
    if (tjDecompressHeader3(reader.get(), bytes, file.size(), &photo.width, &photo.height,
                            &sampling, &colourSpace))
        return {};
    // If the header is incomplete, the decoder reports no error, but a width or height of 0.
    const int shorterSide = std::min(photo.width, photo.height);
    if (shorterSide < 1 || CountScans(file) * std::size_t(photo.width) * photo.height > maxPixels)
        return {};

    // To save time, the decoder can reduce the size to a multiple of 1/8 while it reads the file.
    const int eighths =
        minSide == 0 ? 8 : std::clamp((8 * minSide + shorterSide - 1) / shorterSide, 1, 8);
    photo.width = TJSCALED(photo.width, (tjscalingfactor{eighths, 8}));
    photo.height = TJSCALED(photo.height, (tjscalingfactor{eighths, 8}));
    photo.rgb.resize(std::size_t(3) * photo.width * photo.height);
    if (tjDecompress2(reader.get(), bytes, file.size(), photo.rgb.data(), photo.width, 0,
                      photo.height, TJPF_RGB, 0))
        return {};
    return photo;
}

std::optional<RgbImage> DecodeJpeg(std::string_view file, int minSide, std::size_t maxPixels) {
    auto photo = Decode(file, minSide, maxPixels);
    if (photo) photo = RotateUpright(std::move(*photo), FindExifOrientation(file));
    return photo;
}

// Takes the middle part of each row, `keptWidth` pixels wide, and reduces it to `newWidth` pixels.
// Each new pixel is the mean of the pixels that it covers. The rows become the columns of the
// result, so that a second call reduces the other dimension.
static RgbImage ShrinkWidthAndTranspose(const RgbImage& photo, int keptWidth, int newWidth) {
    RgbImage transposed{photo.height, newWidth,
                        std::vector<unsigned char>(std::size_t(3) * photo.height * newWidth)};
    const float scale = float(keptWidth) / float(newWidth);
    unsigned char* target = transposed.rgb.data();
    for (int x = 0; x < newWidth; ++x) {
        const float left = float((photo.width - keptWidth) / 2) + scale * float(x),
                    right = left + scale;
        const int last = std::min(int(std::ceil(right)), photo.width);
        for (int y = 0; y < photo.height; ++y) {
            float sum[3] = {};
            for (int column = int(left); column < last; ++column) {
                const float coverage =
                    std::min(float(column + 1), right) - std::max(float(column), left);
                const unsigned char* pixel =
                    &photo.rgb[3 * (std::size_t(y) * photo.width + column)];
                for (int i = 0; i < 3; ++i) sum[i] += coverage * float(pixel[i]);
            }
            for (const float colour : sum)
                *target++ = static_cast<unsigned char>(std::min(colour / scale + 0.5f, 255.0f));
        }
    }
    return transposed;
}

RgbImage CropToSquare(const RgbImage& photo, int maxSide) {
    const int shorterSide = std::min(photo.width, photo.height);
    maxSide = std::min(maxSide, shorterSide);
    return ShrinkWidthAndTranspose(ShrinkWidthAndTranspose(photo, shorterSide, maxSide),
                                   shorterSide, maxSide);
}

// Rotates the photo last, because it is smallest then.
std::optional<RgbImage> DecodeSquareJpeg(std::string_view file, int maxSide,
                                         std::size_t maxPixels) {
    auto photo = Decode(file, maxSide, maxPixels);
    if (photo) photo = RotateUpright(CropToSquare(*photo, maxSide), FindExifOrientation(file));
    return photo;
}

std::string EncodeJpeg(const RgbImage& photo, int quality) {
    const Codec writer{tjInitCompress(), tjDestroy};
    unsigned char* encoded = nullptr;
    unsigned long size = 0;
    tjCompress2(writer.get(), photo.rgb.data(), photo.width, 0, photo.height, TJPF_RGB, &encoded,
                &size, TJSAMP_420, quality, 0);
    std::string file(reinterpret_cast<char*>(encoded), size);
    tjFree(encoded);
    return file;
}
