#pragma once
#include <turbojpeg.h>

#include <algorithm>
#include <random>
#include <string>

// Returns a JPEG of random noise. Its file is larger than that of a real photo of this size.
inline std::string MakeNoiseJpeg(int width, int height) {
    std::string pixels(std::size_t(3) * width * height, 0);
    std::ranges::generate(pixels, std::mt19937(1));
    const tjhandle writer = tjInitCompress();
    unsigned char* buffer = nullptr;
    unsigned long size = 0;
    tjCompress2(writer, reinterpret_cast<const unsigned char*>(pixels.data()), width, 0, height,
                TJPF_RGB, &buffer, &size, TJSAMP_444, 100, 0);
    const std::string jpeg(reinterpret_cast<char*>(buffer), size);
    tjFree(buffer);
    tjDestroy(writer);
    return jpeg;
}

inline int GetJpegWidth(const std::string& jpeg) {
    const tjhandle reader = tjInitDecompress();
    int width = 0, height = 0, sampling = 0, colours = 0;
    tjDecompressHeader3(reader, reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size(),
                        &width, &height, &sampling, &colours);
    tjDestroy(reader);
    return width;
}
