#pragma once
#include "game/account/Api.h"

// Shown to players when the game server did not respond.
inline constexpr const char* noNetworkText = "网络连接坏了……";

// Status code if the game server does not know the player's token any more: the player has signed
// in on too many other phones since, or the account was deleted.
constexpr int unauthorizedCode = 401;

// Returns whether the game server has executed or refused the request for good. If it has refused
// the player (signed out or banned) or is too busy, the request can be sent again later.
template <class T>
bool IsFinalResponse(const Response<T>& response) {
    constexpr int bannedCode = 403;
    return response || (response.status == RequestStatus::Refused &&
                        response.code != unauthorizedCode && response.code != bannedCode);
}
