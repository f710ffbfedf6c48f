#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

// Parses a text that contains only a number, such as 12 or -0.5. Returns nothing if the text
// contains anything else, or if an integer does not fit the type. Floating-point numbers can be
// infinite or NaN: the words "inf" and "nan" are accepted.
template <class Number>
std::optional<Number> ReadNumber(std::string_view text);
