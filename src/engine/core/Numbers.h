#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

// The whole text as a number, 12 or -0.5; nothing for any other text, or one that does not fit.
template <class Number>
std::optional<Number> ReadNumber(std::string_view text);
