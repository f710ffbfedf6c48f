#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// A player invites friends by two codes of the own user id: a short one to copy and type, and one
// that links carry. Both readers give -1 for a code that nobody has.
std::string DecimalToBase32(std::int32_t userId);
std::int32_t Base32ToDecimal(std::string_view code);
std::string IdEncode(std::int32_t userId);
std::int32_t IdDecode(std::string_view code);
