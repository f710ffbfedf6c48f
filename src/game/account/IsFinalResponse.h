#pragma once
#include "game/account/Api.h"

// Shown to players when a request has failed, usually because the game server did not respond.
inline constexpr const char* noNetworkText = "网络连接坏了……";
// Shown when the client learns that a request has succeeded although it had timed out.
inline constexpr const char* lateSuccessText = "刚才断网了，不过操作已经成功啦！";

// Status code if the game server does not know the player's token any more.
constexpr int unauthorizedCode = 401;

// Returns false if the request should be repeated later, for example because the game server did
// not respond, or because the player is banned at the moment.
template <class T>
bool IsFinalResponse(const Response<T>& response) {
    constexpr int bannedCode = 403;
    return response || (response.status == RequestStatus::Refused &&
                        response.code != unauthorizedCode && response.code != bannedCode);
}
