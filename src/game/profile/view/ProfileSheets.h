#pragma once
#include <functional>

#include "engine/core/App.h"

enum class ProfileText { Name, Me, Daily, Dream };

// Small panels in which players write about themselves, or name another player.
void EditProfile(App& app, ProfileText which);
void EditCity(App& app);
void SetProfileChoice(App& app, const char* key,
                      int choice);  // a gender or a city, which shows at once
void EnterInviteCode(App& app, std::function<void()> onSuccess);  // of whom they were invited by
void AddFriend(App& app);                                         // by the id that players see
