#pragma once
#include <string_view>

#include "engine/core/App.h"

// Uploads a photo and adds it to the player's profile. The game server ignores `position` and uses
// the first free place. Continues even if the screen that awaits it is closed. Returns false on
// failure.
Task<bool> UploadProfilePhoto(App& app, std::string jpeg, int position);

// Downloads an image from the internet and adds it to the player's profile. Returns false on
// failure.
Task<bool> DownloadAndUpload(App& app, std::string url);

// Adds the player's photo from the platform where they have signed in. `url` is that of a small
// image; this function downloads the large version.
void DownloadAndUploadWechatFaceURL(App& app, std::string_view url);
// Downloads the player's photo from the platform and adds it to their profile. Shows the loading
// overlay meanwhile, and a toast if it fails.
Task<> UploadDouyinFaceUrl(App& app, std::string url);
