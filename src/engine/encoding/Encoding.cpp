#include "engine/encoding/Encoding.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <array>
#include <cstdint>
#include <span>

#include "engine/core/Emoji.h"
#include "engine/core/Unicode.h"

static std::string Hexadecimal(std::span<const unsigned char> bytes, std::string_view digits) {
    std::string text;
    for (unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

static std::string Digest(const EVP_MD* kind, std::string_view bytes,
                          std::string_view digits = "0123456789abcdef") {
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, kind, nullptr);
    return Hexadecimal(std::span(digest).first(size), digits);
}

// Replaces each character that does not exist in ASCII by a question mark.
static std::string ToAscii(std::string_view text) {
    std::string ascii;
    for (unsigned char byte : text)
        if (byte < 0x80)
            ascii += static_cast<char>(byte);
        else if (byte >= 0xC0)
            ascii += '?';
    return ascii;
}

std::string CreateMD5(std::string_view text) {
    return Digest(EVP_md5(), ToAscii(text), "0123456789ABCDEF");
}

std::string SHA1(std::string_view bytes) { return Digest(EVP_sha1(), bytes); }

std::string SHA256(std::string_view bytes) { return Digest(EVP_sha256(), bytes); }

std::string HMAC_SHA1(std::string_view bytes, std::string_view key) {
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    HMAC(EVP_sha1(), key.data(), static_cast<int>(key.size()),
         reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), digest.data(), &size);
    return Hexadecimal(std::span(digest).first(size), "0123456789abcdef");
}

static constexpr std::string_view letters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

std::string Base64Encode(std::string_view bytes) {
    std::string text;
    std::uint32_t bits = 0;
    int count = 0;  // number of bits that are not encoded yet
    for (unsigned char byte : bytes) {
        bits = bits << 8 | byte;
        for (count += 8; count >= 6; count -= 6) text += letters[bits >> (count - 6) & 63];
    }
    if (count > 0) text += letters[bits << (6 - count) & 63];
    return text;
}

std::optional<std::string> Base64Decode(std::string_view text) {
    for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);
    if (text.size() % 4 == 1) return {};
    std::string bytes;
    std::uint32_t bits = 0;
    int count = 0;
    for (char letter : text) {
        const std::size_t value = letters.find(letter == '+' ? '-' : letter == '/' ? '_' : letter);
        if (value == letters.npos) return {};
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        bytes += static_cast<char>(bits >> count);
    }
    return bytes;
}

std::string RemoveEmojis(std::string_view text) {
    std::string rest;
    bool isEmoji = false;
    while (!text.empty()) {
        const std::string_view from = text;
        const char32_t c = TakeCharacter(text);
        isEmoji = c > 0xffff || (isEmoji && IsEmojiJoiner(c));
        if (!isEmoji) rest += from.substr(0, from.size() - text.size());
    }
    return rest;
}
