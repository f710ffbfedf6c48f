#pragma once
#include <filesystem>

#include "engine/web/Web.h"

struct Bitmap;

// Pictures from the web, such as players' photos. Each is fetched once and then kept on disk, under
// the digest of its address up to the "?".
class RemoteImageLoader {
public:
    // Null for bytes that are no picture. Servers, which have no pictures, need no loader.
    using Decode = std::function<std::shared_ptr<Bitmap>(std::string_view bytes)>;
    RemoteImageLoader(App& app, std::filesystem::path folder, Decode decode);

    // Null when there is no picture to be had. Dropping the Task ends the transfer.
    Task<std::shared_ptr<Bitmap>> Load(std::string url);
    bool IsFileExisted(std::string_view url) const;
    void ClearAllCachedFiles() const;

private:
    std::filesystem::path FileOf(std::string_view url) const;
    std::shared_ptr<Bitmap> Read(const std::filesystem::path& file) const;
    void Keep(const std::filesystem::path& file, std::string_view bytes) const;

    App& app;
    const std::filesystem::path folder;
    const Decode decode;
};
