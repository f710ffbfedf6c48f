#include "game/account/ShareCodes.h"

#include "engine/encoding/Encoding.h"

// 0, 1, I and O are missing, as they are easily confused.
static constexpr std::string_view letters = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
// Added to user IDs, so that the first players do not get very short codes.
static constexpr std::uint32_t offset = 100000;

std::string DecimalToBase32(std::int32_t userId) {
    std::string code;
    for (auto rest = static_cast<std::int32_t>(static_cast<std::uint32_t>(userId) + offset);
         rest > 0; rest /= 32)
        code.insert(code.begin(), letters[rest % 32]);
    return code;
}

std::int32_t Base32ToDecimal(std::string_view code) {
    std::uint32_t value = 0;
    for (char letter : code) {
        const std::size_t digit = letters.find(letter);
        if (digit == letters.npos) return -1;
        value = value * 32 + static_cast<std::uint32_t>(digit);
    }
    return static_cast<std::int32_t>(value - offset);
}

std::string IdEncode(std::int32_t userId) { return Base64Encode(DecimalToBase32(userId)); }

std::int32_t IdDecode(std::string_view code) {
    const auto inviteCode = Base64Decode(code);
    return inviteCode ? Base32ToDecimal(*inviteCode) : -1;
}
