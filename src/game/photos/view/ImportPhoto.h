#pragma once
#include <string_view>

#include "engine/core/App.h"

// Puts a photo among those of the player's profile; the game server may find another place for it.
// It goes on to its end, though its page may close. False when it did not get there.
Task<bool> UploadProfilePhoto(App& app, std::string jpeg, int position);

// The same with a picture from the web, such as the one that players have where they sign in.
Task<bool> DownloadAndUpload(App& app, std::string address);

// The platforms give the address of a small picture; both know the large one. Builds for their
// containers call these as a newcomer signs in.
void DownloadAndUploadWechatFaceURL(App& app, std::string_view address);
// The player waits for it, and hears when it fails.
Task<> UploadDouyinFaceUrl(App& app, std::string address);
