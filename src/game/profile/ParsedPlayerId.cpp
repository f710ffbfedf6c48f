#include "game/profile/ParsedPlayerId.h"

#include <charconv>
#include <limits>
#include <string>

#include "engine/encoding/Encoding.h"
#include "game/account/ShareCodes.h"

static constexpr std::string_view special = "<>/@\\";

ParsedPlayerId ParsePlayerId(std::string_view text, std::int32_t myId) {
    if (text.empty()) return {.error = "玩家 ID 不能是空的……"};
    const std::string entry = RemoveEmojis(text);
    if (entry.find(' ') != entry.npos) return {.error = "玩家 ID 里有空格……"};
    if (entry.find_first_of(special) != entry.npos) return {.error = "玩家 ID 不能包含特殊字符……"};
    std::int64_t number = 0;
    const char* end = entry.data() + entry.size();
    const auto read = std::from_chars(entry.data(), end, number);
    const bool isNumber = read.ec == std::errc() && read.ptr == end &&
                          number <= std::numeric_limits<std::int32_t>::max();
    if (!isNumber) return {.error = "玩家 ID 不对……"};
    if (number - displayedIdOffset == myId) return {.error = "不能自己点赞自己……"};
    if (number <= displayedIdOffset) return {.error = "玩家 ID 不对……"};
    return {std::int32_t(number - displayedIdOffset)};
}

// Returns the part after or before `sign`, or the whole text unless `sign` occurs exactly once.
static std::string_view Part(std::string_view text, std::string_view sign, bool after) {
    const std::size_t at = text.find(sign);
    if (at == text.npos || text.find(sign, at + sign.size()) != text.npos) return text;
    return after ? text.substr(at + sign.size()) : text.substr(0, at);
}

ParsedPlayerId ParseInviteCode(std::string_view text, std::int32_t myId) {
    const std::string entry = RemoveEmojis(text);
    std::string code(Part(Part(entry, "：", true), "，", false));
    for (char& letter : code)
        if (letter >= 'a' && letter <= 'z') letter += 'A' - 'a';
    if (code.find(' ') != code.npos) return {.error = "邀请码里有空格……"};
    if (code.find_first_of(special) != code.npos) return {.error = "邀请码不能包含特殊字符……"};
    if (code.empty()) return {.error = "邀请码不能是空的……"};
    const std::int32_t userId = Base32ToDecimal(code);
    if (userId <= 0 || DecimalToBase32(userId) != code) return {.error = "邀请码不对……"};
    if (userId == myId) return {.error = "不能自己邀请自己……"};
    return {userId};
}
