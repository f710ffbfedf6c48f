#pragma once
#include <optional>
#include <string>
#include <string_view>

// Digests, in hexadecimal digits.
std::string CreateMD5(std::string_view text);  // upper case, of a text in ASCII
std::string SHA1(std::string_view bytes);
std::string HMAC_SHA1(std::string_view bytes, std::string_view key);
std::string SHA256(std::string_view bytes);

// Base64 that can stand in an address: "-" and "_", without "=" at its end.
std::string Base64Encode(std::string_view bytes);
std::optional<std::string> Base64Decode(std::string_view text);  // nothing when it is not Base64

// Leaves out what lies beyond the first 65,536 characters, where nearly all emoji do, with what has
// joined them.
std::string RemoveEmojis(std::string_view text);
