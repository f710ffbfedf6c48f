#pragma once
#include "game/account/Api.h"

// Change whether the signed-in player likes another player. The screen shows the change at once,
// and reverts it with a message if the game server refuses it. The request continues even if the
// caller no longer waits for it.

// If the other player already likes the signed-in player, both become friends.
Task<Response<>> Like(App& app, int userId);
Task<Response<>> Unlike(App& app, int userId);  // refused if the two have become friends meanwhile
Task<Response<>> RemoveFriend(App& app, int userId);
