#pragma once
#include <cstdint>
#include <string_view>

// What players enter to name another: who that is, or the text that says what is wrong with it.
struct ParsedPlayerId {
    std::int32_t userId = 0;
    std::string_view error;
};
ParsedPlayerId ParsePlayerId(std::string_view text, std::int32_t myId);  // as players see it
ParsedPlayerId ParseInviteCode(std::string_view text,
                               std::int32_t myId);  // alone, or in its whole message

constexpr std::int32_t displayedIdOffset = 10'000;  // players see their ids that much higher
