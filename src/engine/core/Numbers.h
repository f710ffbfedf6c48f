#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

// Parses a text that contains only a number, such as 12 or -0.5. Returns nothing if the text
// contains anything else, or if the number does not fit the type.
template <class Number>
std::optional<Number> ReadNumber(std::string_view text);
