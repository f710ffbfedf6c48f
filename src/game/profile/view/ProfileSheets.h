#pragma once
#include <functional>

#include "engine/core/App.h"

enum class ProfileText { Name, Me, Daily, Dream };

// Opens a small panel in which the player edits their nickname or one of their profile texts.
void EditProfile(App& app, ProfileText editedText);
void EditCity(App& app);
// Saves the player's gender or city. `key` says which of them. The profile shows the choice at
// once.
void SetProfileChoice(App& app, const char* key, int choice);
// Lets the player enter the invite code of the player who invited them.
void EnterInviteCode(App& app, std::function<void()> onSuccess);
void AddFriend(App& app);  // opens a panel in which the player enters the id of a player to like
