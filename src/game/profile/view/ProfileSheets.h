#pragma once
#include <functional>

#include "game/account/Account.h"

// Small panels in which players write about themselves, or name another player.
void EditProfile(App& app, ProfileText which);
void EditCity(App& app);
void EnterInviteCode(App& app, std::function<void()> onSuccess);  // of whom they were invited by
void AddFriend(App& app);                                         // by the id that players see
