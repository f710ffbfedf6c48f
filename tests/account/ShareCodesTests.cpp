#include <doctest/doctest.h>

#include "game/account/ShareCodes.h"

TEST_CASE("invite codes and share codes are converted from user IDs and back") {
    struct {
        std::int32_t userId;
        const char *invite, *share;
    } rows[] = {
        {0, "53P2", "NTNQMg"}, {1, "53P3", "NTNQMw"}, {2147383647, "3ZZZZZZ", "M1paWlpaWg"}};
    for (const auto& [userId, invite, share] : rows) {
        CHECK(DecimalToBase32(userId) == invite);
        CHECK(Base32ToDecimal(invite) == userId);
        CHECK(IdEncode(userId) == share);
        CHECK(IdDecode(share) == userId);
    }
    CHECK(DecimalToBase32(-100000).empty());
    for (const char* invalidCode : {"53p2", "5 P2", "O3P2"})
        CHECK(Base32ToDecimal(invalidCode) == -1);
    CHECK(IdDecode("NTNwMg") == -1);  // encodes "53p2", which is not a valid code
    CHECK(IdDecode("NTN$") == -1);
}
