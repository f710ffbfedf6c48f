#pragma once
#include "engine/core/App.h"

enum class ImageType { l1024Square, s256Square };  // maximum length of the image's sides in pixels

// The storage for players' photos: the game server, or the host in the setting MiniCDN. Everybody
// can download them. To upload one, the client needs a URL that the game server has signed.
class Cos {
public:
    Cos(App& app, std::string photoHost) : app(app), photoHost(std::move(photoHost)) {}

    // `file` is the photo's name with ".JPG"
    std::string GetUrl(std::string_view file, ImageType type) const;
    Task<bool> PutUrlAsync(std::string file, std::string jpeg);  // uploads a photo

    // Uploads a photo under a new name, and returns that name without ".JPG", or an empty text on
    // failure. To add the photo to the player's profile, the caller must then send an
    // ImageUploadRequest.
    Task<std::string> UploadPhoto(std::string jpeg);

private:
    App& app;
    const std::string photoHost;
};
