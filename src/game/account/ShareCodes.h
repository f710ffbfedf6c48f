#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Players invite friends with a code that contains their user ID. There are two forms of it: a
// short one, which players copy and type, and one for links. The functions that decode a code
// return -1 if it contains an invalid character. They do not detect most other mistakes.
std::string DecimalToBase32(std::int32_t userId);  // short form
std::int32_t Base32ToDecimal(std::string_view code);
std::string IdEncode(std::int32_t userId);  // for links
std::int32_t IdDecode(std::string_view code);
