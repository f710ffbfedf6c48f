#pragma once
#include <functional>

#include "engine/core/App.h"

enum class ProfileText { Name, Me, Daily, Dream };

// Opens a small panel to edit the nickname or one of the texts.
void EditProfile(App& app, ProfileText which);
void EditCity(App& app);
// Saves the gender or the city (`key`), which is shown at once.
void SetProfileChoice(App& app, const char* key, int choice);
// Lets the player enter the invite code of the player who invited them.
void EnterInviteCode(App& app, std::function<void()> onSuccess);
void AddFriend(App& app);  // the player enters the id that the friend sees
