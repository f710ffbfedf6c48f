#pragma once
#include <algorithm>
#include <string_view>

constexpr std::string_view whitespace = " \t\r\v\f";

constexpr std::string_view Trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(whitespace), text.size()));
    return text.substr(0, text.find_last_not_of(whitespace) + 1);
}
