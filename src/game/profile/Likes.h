#pragma once
#include "game/account/Api.h"

// How the signed-in player stands to others. What they do shows at once, and goes back when the
// game server refuses; it tells of a failure. Each goes on to its end.

Task<Response<>> Like(App& app, int userId);    // who likes them back becomes a friend
Task<Response<>> Unlike(App& app, int userId);  // unless they have become friends meanwhile
Task<Response<>> RemoveFriend(App& app, int userId);
