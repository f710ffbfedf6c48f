#pragma once
#include "game/account/Api.h"

// Change whether the signed-in player likes another player. If the other player already likes them,
// both become friends. The screen shows a like and the end of a friendship at once, and reverts
// them with a message if the request fails. `Unlike` first loads the current relationship. The
// request continues even if the caller no longer waits for it.
Task<Response<>> Like(App& app, int userId);
Task<Response<>> Unlike(App& app, int userId);  // refused if the two are friends
Task<Response<>> RemoveFriend(App& app, int userId);
