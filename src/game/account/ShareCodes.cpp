#include "game/account/ShareCodes.h"

#include "engine/encoding/Encoding.h"

// 0, 1, I and O are missing, as they are easily confused.
static constexpr std::string_view base32Digits = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
// Added to user IDs, so that the first players do not get very short codes.
static constexpr std::uint32_t offset = 100000;

std::string DecimalToBase32(std::int32_t userId) {
    std::string code;
    for (auto remaining = static_cast<std::int32_t>(static_cast<std::uint32_t>(userId) + offset);
         remaining > 0; remaining /= 32)
        code.insert(code.begin(), base32Digits[remaining % 32]);
    return code;
}

std::int32_t Base32ToDecimal(std::string_view code) {
    std::uint32_t value = 0;
    for (char letter : code) {
        const std::size_t digit = base32Digits.find(letter);
        if (digit == base32Digits.npos) return -1;
        value = value * 32 + static_cast<std::uint32_t>(digit);
    }
    return static_cast<std::int32_t>(value - offset);
}

std::string IdEncode(std::int32_t userId) { return Base64Encode(DecimalToBase32(userId)); }

std::int32_t IdDecode(std::string_view code) {
    const auto inviteCode = Base64Decode(code);
    return inviteCode ? Base32ToDecimal(*inviteCode) : -1;
}
