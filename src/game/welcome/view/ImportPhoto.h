#pragma once
#include <string_view>

#include "game/welcome/view/ProfileEarthImages.h"

// Takes a picture from the web, such as the one that players have where they sign in, among the
// photos of their profile. False when it did not get there.
Task<bool> DownloadAndUpload(App& app, std::string address);

// The platforms give the address of a small picture; both know the large one. Builds for their
// containers call these as a newcomer signs in.
void DownloadAndUploadWechatFaceURL(App& app, std::string_view address);
// The player waits for it, and hears when it fails.
Task<> UploadDouyinFaceUrl(App& app, std::string address);
