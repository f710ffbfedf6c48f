#include "game/profile/ParsedPlayerId.h"

#include <charconv>
#include <limits>
#include <string>

#include "engine/encoding/Encoding.h"
#include "game/account/ShareCodes.h"

static constexpr std::string_view special = "<>/@\\";

ParsedPlayerId ParsePlayerId(std::string_view text, std::int32_t myId) {
    if (text.empty()) return {.error = "玩家 ID 不能是空的……"};
    const std::string cleanText = RemoveEmojis(text);
    if (cleanText.find(' ') != cleanText.npos) return {.error = "玩家 ID 里有空格……"};
    if (cleanText.find_first_of(special) != cleanText.npos)
        return {.error = "玩家 ID 不能包含特殊字符……"};
    std::int64_t number = 0;
    const char* end = cleanText.data() + cleanText.size();
    const auto parsed = std::from_chars(cleanText.data(), end, number);
    const bool isNumber = parsed.ec == std::errc() && parsed.ptr == end &&
                          number <= std::numeric_limits<std::int32_t>::max();
    if (!isNumber) return {.error = "玩家 ID 不对……"};
    if (number - displayedIdOffset == myId) return {.error = "不能自己点赞自己……"};
    if (number <= displayedIdOffset) return {.error = "玩家 ID 不对……"};
    return {std::int32_t(number - displayedIdOffset)};
}

// Splits the text at `sign` and returns the part after or before it. If `sign` is missing or occurs
// several times, returns the whole text.
static std::string_view GetPart(std::string_view text, std::string_view sign, bool isAfter) {
    const std::size_t position = text.find(sign);
    if (position == text.npos || text.find(sign, position + sign.size()) != text.npos) return text;
    return isAfter ? text.substr(position + sign.size()) : text.substr(0, position);
}

ParsedPlayerId ParseInviteCode(std::string_view text, std::int32_t myId) {
    const std::string cleanText = RemoveEmojis(text);
    std::string code(GetPart(GetPart(cleanText, "：", true), "，", false));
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
