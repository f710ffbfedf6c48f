#include <doctest/doctest.h>

#include "game/account/ShareCodes.h"

TEST_CASE("invite codes and share codes are converted from user IDs and back") {
    struct {
        std::int32_t userId;
        const char *inviteCode, *shareCode;
    } rows[] = {
        {0, "53P2", "NTNQMg"}, {1, "53P3", "NTNQMw"}, {2147383647, "3ZZZZZZ", "M1paWlpaWg"}};
    for (const auto& [userId, inviteCode, shareCode] : rows) {
        CHECK(DecimalToBase32(userId) == inviteCode);
        CHECK(Base32ToDecimal(inviteCode) == userId);
        CHECK(IdEncode(userId) == shareCode);
        CHECK(IdDecode(shareCode) == userId);
    }
    CHECK(DecimalToBase32(-100000).empty());
    for (const char* invalidCode : {"53p2", "5 P2", "O3P2"})
        CHECK(Base32ToDecimal(invalidCode) == -1);
    CHECK(IdDecode("NTNwMg") == -1);  // encodes "53p2", which is not a valid code
    CHECK(IdDecode("NTN$") == -1);
}
