#pragma once
#include <optional>
#include <string>
#include <string_view>

// These functions return a hash in hexadecimal digits. CreateMD5 uses upper-case digits, and hashes
// each non-ASCII character as "?".
std::string CreateMD5(std::string_view text);
std::string SHA1(std::string_view bytes);
std::string HMAC_SHA1(std::string_view bytes, std::string_view key);
std::string SHA256(std::string_view bytes);

// Base64 for URLs: it uses "-" and "_" instead of "+" and "/", and has no "=" at the end.
std::string Base64Encode(std::string_view bytes);
// Decodes standard Base64 and the variant for URLs. Returns nothing if the text cannot be decoded.
std::optional<std::string> Base64Decode(std::string_view text);

// Removes emoji: all characters above U+FFFF, which include most emoji, and the emoji joiners that
// follow them.
std::string RemoveEmojis(std::string_view text);
