#pragma once
#include "server/Endpoint.h"

inline constexpr Refusal wasDoneBefore{"DoneBefore", doneBefore};

// Phones number what they do to their own account, and send it again while no answer comes. So each
// number is remembered for an hour, and done once: whoever repeats it hears the first answer.
struct Deed {
    std::int32_t player;
    std::int64_t number;
};
ReplyText DoOnce(GameServer& server, Deed deed, const std::function<ReplyText()>& run);
