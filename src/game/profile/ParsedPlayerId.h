#pragma once
#include <cstdint>
#include <string_view>

// A player id or invite code that a player has typed: the user's id, or a text that explains the
// error.
struct ParsedPlayerId {
    std::int32_t userId = 0;
    std::string_view error;  // empty if the id is valid
};
// `text`: the id as shown to players.
ParsedPlayerId ParsePlayerId(std::string_view text, std::int32_t myId);
// `text`: the code alone, or the whole message that contains it.
ParsedPlayerId ParseInviteCode(std::string_view text, std::int32_t myId);

// Ids shown to players are higher by this number.
constexpr std::int32_t displayedIdOffset = 10'000;
