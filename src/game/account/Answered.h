#pragma once
#include "game/account/Api.h"

// What players read when nobody answered.
inline constexpr const char* noNetwork = "网络连接坏了……";

constexpr int notSignedIn = 401;  // any more: on many phones since, or the account is gone
constexpr int tooOften = 429;
constexpr int serverFault = 500;  // from this code on it has failed, and not refused

// Whether the same is to be asked again, later.
constexpr bool IsPutOff(int code) { return code == tooOften || code >= serverFault; }

// Whether the game server has kept silent, be it that a proxy has spoken in its place. Who waits
// for one answer after another ends there: nor would the next be heard.
constexpr bool IsUnheard(Ending ending) {
    return ending == Ending::NoAnswer || ending == Ending::Malformed;
}

// For whoever asks again until there is an answer.
template <class T>
Ending HeardIn(const Outcome<T>& outcome) {
    return IsPutOff(outcome.code) ? Ending::NoAnswer : outcome.ending;
}

// Whether the game server has decided: done, or refused for good. Refusals of the player or of all
// requests say nothing about this one; it is to be asked again.
template <class T>
bool IsAnswered(const Outcome<T>& outcome) {
    constexpr int banned = 403;
    return outcome || (outcome.ending == Ending::Refused && outcome.code != notSignedIn &&
                       outcome.code != banned && !IsPutOff(outcome.code));
}
