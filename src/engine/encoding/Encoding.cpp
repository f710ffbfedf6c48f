#include "engine/encoding/Encoding.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <array>
#include <cstdint>
#include <span>

#include "engine/core/Emoji.h"
#include "engine/core/Unicode.h"

static std::string ToHexadecimal(std::span<const unsigned char> bytes, std::string_view digits) {
    std::string text;
    for (unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

static std::string ComputeDigest(const EVP_MD* algorithm, std::string_view bytes,
                                 std::string_view digits = "0123456789abcdef") {
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, algorithm, nullptr);
    return ToHexadecimal(std::span(digest).first(size), digits);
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
    return ComputeDigest(EVP_md5(), ToAscii(text), "0123456789ABCDEF");
}

std::string SHA1(std::string_view bytes) { return ComputeDigest(EVP_sha1(), bytes); }

std::string SHA256(std::string_view bytes) { return ComputeDigest(EVP_sha256(), bytes); }

std::string HMAC_SHA1(std::string_view bytes, std::string_view key) {
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    HMAC(EVP_sha1(), key.data(), static_cast<int>(key.size()),
         reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), digest.data(), &size);
    return ToHexadecimal(std::span(digest).first(size), "0123456789abcdef");
}

static constexpr std::string_view base64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

std::string Base64Encode(std::string_view bytes) {
    std::string text;
    std::uint32_t bits = 0;
    int bitCount = 0;  // number of bits that are not encoded yet
    for (unsigned char byte : bytes) {
        bits = bits << 8 | byte;
        for (bitCount += 8; bitCount >= 6; bitCount -= 6)
            text += base64Alphabet[bits >> (bitCount - 6) & 63];
    }
    if (bitCount > 0) text += base64Alphabet[bits << (6 - bitCount) & 63];
    return text;
}

std::optional<std::string> Base64Decode(std::string_view text) {
    for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);
    if (text.size() % 4 == 1) return {};
    std::string bytes;
    std::uint32_t bits = 0;
    int bitCount = 0;
    for (char letter : text) {
        const std::size_t value = base64Alphabet.find(letter == '+'   ? '-'
                                                      : letter == '/' ? '_'
                                                                      : letter);
        if (value == base64Alphabet.npos) return {};
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        bitCount += 6;
        if (bitCount < 8) continue;
        bitCount -= 8;
        bytes += static_cast<char>(bits >> bitCount);
    }
    return bytes;
}

std::string RemoveEmojis(std::string_view text) {
    std::string result;
    bool isEmoji = false;
    while (!text.empty()) {
        const std::string_view oldText = text;
        const char32_t c = RemoveFirstCharacter(text);
        isEmoji = c > 0xffff || (isEmoji && IsEmojiJoiner(c));
        if (!isEmoji) result += oldText.substr(0, oldText.size() - text.size());
    }
    return result;
}
