#pragma once
#include <filesystem>
#include <string_view>

// Returns the folder in which a client for players stores its data, such as the player's account.
// `systemFolder` is the folder that the system provides for this game. It contains a folder for
// each server, so that no server receives an account of another one. Servers differ in their
// SignInKey, which stays the same when the address changes.
//
// Older versions of the game stored the data in `oldFolder`. It is copied when a newer version
// starts for the first time. If this fails, or if the new folder belongs to another account, the
// player continues with the old folder.
std::filesystem::path PrepareDataFolder(const std::filesystem::path& systemFolder,
                                        std::string_view signInKey,
                                        const std::filesystem::path& oldFolder);

// Makes sure that only this program uses the folder until it ends: two clients would overwrite each
// other's account. Throws std::runtime_error if another one already uses it.
void LockDataFolder(const std::filesystem::path& folder);
