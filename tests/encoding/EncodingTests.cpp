#include <doctest/doctest.h>

#include "engine/encoding/Encoding.h"

TEST_CASE("hash functions return the published test values") {
    CHECK(CreateMD5("abc") == "900150983CD24FB0D6963F7D28E17F72");
    CHECK(CreateMD5("a梦c") == CreateMD5("a?c"));
    CHECK(SHA1("abc") == "a9993e364706816aba3e25717850c26c9cd0d89d");
    CHECK(SHA256("abc") == "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    CHECK(HMAC_SHA1("what do ya want for nothing?", "Jefe") ==
          "effcdf6ae5eb2fa2d27416d5f184df9c259a7c79");
}

TEST_CASE("Base64 without padding is encoded and decoded") {
    struct {
        std::string bytes, text;
    } rows[] = {{"", ""},        {"f", "Zg"},         {"fo", "Zm8"},
                {"foo", "Zm9v"}, {"\xfb\xff", "-_8"}, {std::string(3, '\0'), "AAAA"},
                {"梦", "5qKm"}};
    for (const auto& [bytes, text] : rows) {
        CHECK(Base64Encode(bytes) == text);
        CHECK(Base64Decode(text) == bytes);
    }
    CHECK(Base64Decode("+/8=") == "\xfb\xff");
    for (const char* wrong : {"A", "AAAAA", "A A", "Z=g", "===="}) CHECK(!Base64Decode(wrong));
}

TEST_CASE("removing emoji keeps all other characters") {
    CHECK(RemoveEmojis("澄屿😀 é!👍🏽") == "澄屿 é!");
    CHECK(RemoveEmojis("小岛👩\u200d🚀❤\ufe0f") == "小岛❤\ufe0f");
}
