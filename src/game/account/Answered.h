#pragma once
#include "game/account/Api.h"

// Whether the game server has decided: done, or refused for good. Refusals of the player or of all
// requests say nothing about this one; it is to be asked again.
template <class T>
bool IsAnswered(const Outcome<T>& outcome) {
    constexpr int notSignedIn = 401, banned = 403, tooOften = 429, serverFault = 500;
    return outcome ||
           (outcome.ending == Ending::Refused && outcome.code != notSignedIn &&
            outcome.code != banned && outcome.code != tooOften && outcome.code < serverFault);
}
