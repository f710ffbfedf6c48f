#pragma once
#include <cctype>
#include <cstdlib>
#include <random>
#include <string>

// Returns the number of rounds of a fuzz test: the usual number, multiplied by the environment
// variable FUZZ.
inline int GetFuzzRoundCount(int usualRounds) {
    const char* factor = std::getenv("FUZZ");
    return usualRounds * (factor ? std::atoi(factor) : 1);
}

// Returns the text with random changes: numbers change, mostly to extreme values, characters
// change, parts are repeated or removed.
inline std::string MutateText(std::string text, std::mt19937& random) {
    constexpr const char* numbers[] = {"0",           "-1",          "1",
                                       "2147483647",  "-2147483648", "2147483648",
                                       "9e99",        "99",          "9223372036854775807",
                                       "-9999999999", "1000000",     "\"7\""};
    for (auto changesLeft = 1 + random() % 4; changesLeft > 0 && !text.empty(); --changesLeft) {
        const std::size_t position = random() % text.size();
        const std::size_t digit = text.find_first_of("0123456789", position);
        const auto kind = random() % 10;
        if (kind < 6 && digit != text.npos) {
            std::size_t end = digit;
            while (end < text.size() && std::isdigit(static_cast<unsigned char>(text[end]))) ++end;
            text.replace(digit, end - digit, numbers[random() % std::size(numbers)]);
        } else if (kind < 7) {
            text[position] = static_cast<char>(random());
        } else if (kind < 8) {
            text.insert(position, text.substr(random() % text.size(), random() % 200));
        } else {
            text.erase(position, random() % (kind == 8 ? 20 : 200));
        }
    }
    return text;
}
