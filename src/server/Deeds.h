#pragma once
#include "server/Endpoint.h"

inline constexpr Refusal wasDoneBefore{"DoneBefore", doneBefore};

// Phones number what they do to their own account, and send it again while no answer comes. So each
// number is remembered for an hour, and done once. False when it was done before, or was given up.
bool BeginDeed(GameServer& server, std::int32_t player, std::int64_t number);
