#pragma once
#include <filesystem>
#include <future>

#include "engine/web/Web.h"

struct Bitmap;

// Pictures from the web, such as players' photos. Each is fetched once and then kept on disk, under
// the digest of its address up to the "?". With the first new one of a run, those that nobody has
// seen for longest make room.
class RemoteImageLoader {
public:
    // Null for bytes that are no picture. Servers, which have no pictures, need no loader.
    using Decode = std::function<std::shared_ptr<Bitmap>(std::string_view bytes)>;
    RemoteImageLoader(App& app, std::filesystem::path folder, Decode decode,
                      std::uintmax_t bytesKept = 100 << 20);

    // Null when there is no picture to be had. Dropping the Task ends the transfer.
    Task<std::shared_ptr<Bitmap>> Load(std::string url);

private:
    std::filesystem::path FileOf(std::string_view url) const;
    std::shared_ptr<Bitmap> Read(const std::filesystem::path& file) const;
    void SaveToCache(const std::filesystem::path& file, std::string_view bytes);

    App& app;
    const std::filesystem::path folder;
    const Decode decode;
    const std::uintmax_t bytesKept;
    std::future<void> clearing;  // beside the frames: there are thousands of files
};
