#include "game/ui/GetNumbers.h"

#include <charconv>

std::vector<int> GetNumbers(std::string_view text) {
    static constexpr std::string_view digits = "0123456789";
    std::vector<int> numbers;
    for (std::size_t start; (start = text.find_first_of(digits)) != text.npos;) {
        text.remove_prefix(start);
        const std::size_t length = std::min(text.find_first_not_of(digits), text.size());
        int number = 0;
        std::from_chars(text.data(), text.data() + length, number);
        numbers.push_back(number);
        text.remove_prefix(length);
    }
    return numbers;
}
