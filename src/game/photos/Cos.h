#pragma once
#include "game/account/Api.h"

enum class ImageType { l1024Square, s256Square };  // the side in pixels

// Players' photos. They lie in an object storage that everybody may read; who puts one there has
// the way signed by the game server.
class Cos {
public:
    Cos(App& app, std::string imageHost) : app(app), imageHost(std::move(imageHost)) {}

    std::string GetUrl(std::string_view file, ImageType type) const;  // of "name.JPG"
    Task<bool> PutUrlAsync(std::string file, std::string jpeg);

    // Puts it under a new name of this player's and gives that name, without ".JPG"; empty when it
    // did not get there. The game server learns of it by Api::ImageUpload.
    Task<std::string> PutPhoto(std::string jpeg);

private:
    App& app;
    const std::string imageHost;
};
