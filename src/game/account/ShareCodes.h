#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Players invite friends with a code that contains their user ID. There are two forms of it. The
// functions that decode a code return -1 if it is not valid.
std::string DecimalToBase32(std::int32_t userId);     // short code, which players copy and type
std::int32_t Base32ToDecimal(std::string_view code);  // user ID from a short code
std::string IdEncode(std::int32_t userId);            // code for links
std::int32_t IdDecode(std::string_view code);         // user ID from the code of a link
