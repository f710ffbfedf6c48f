#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Players invite friends with a code that contains their user ID. DecimalToBase32 creates the short
// form, which players copy and type, and IdEncode the form for links. The other two functions
// decode these codes. They return -1 if the code is not valid.
std::string DecimalToBase32(std::int32_t userId);
std::int32_t Base32ToDecimal(std::string_view code);
std::string IdEncode(std::int32_t userId);
std::int32_t IdDecode(std::string_view code);
