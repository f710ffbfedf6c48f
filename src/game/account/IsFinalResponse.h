#pragma once
#include "game/account/Api.h"

// What players read when nobody answered.
inline constexpr const char* noNetwork = "网络连接坏了……";

constexpr int unauthorizedCode = 401;  // any more: on many phones since, or the account is gone

// Whether the game server has decided: done, or refused for good. Refusals of the player or of all
// requests say nothing about this one; it is to be asked again.
template <class T>
bool IsFinalResponse(const Response<T>& outcome) {
    constexpr int banned = 403;
    return outcome || (outcome.status == RequestStatus::Refused &&
                       outcome.code != unauthorizedCode && outcome.code != banned);
}
