#pragma once
#include "server/Endpoint.h"

inline constexpr Refusal wasDoneBefore{"DoneBefore", doneBefore};

// Phones number what they ask, and ask again while no answer comes. So the number of whatever has
// changed anything is remembered for an hour: whoever repeats it hears the first answer.
struct Deed {
    std::int32_t player;
    std::int64_t number;  // 0 for none
};
std::optional<ReplyText> FirstAnswer(GameServer& server, Deed deed);
void Remember(GameServer& server, Deed deed, std::string_view answer);
