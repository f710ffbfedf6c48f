#include "game/data/NumberTexts.h"

#include <cmath>
#include <cstdio>

// Formats a number with up to `maxDecimals` decimals. Zeros at the end are removed as long as more
// than `minDecimals` are left.
static std::string Decimals(double value, int most, int least = 0) {
    const double unit = std::pow(10, most);
    char digits[64];
    int length =
        std::snprintf(digits, sizeof digits, "%.*f", most, std::round(value * unit) / unit);
    for (int spare = most - least; spare > 0 && digits[length - 1] == '0'; --spare) --length;
    if (digits[length - 1] == '.') --length;
    const std::string text(digits, length);
    return text == "-0" ? "0" : text;
}

std::string FloatToDisplay(float value, bool asPercent) {
    return asPercent ? Decimals(value * 100, 2) + "%" : Decimals(value, 2);
}

std::string AttackSpeedToDisplay(float value) { return Decimals(value, 3, 2); }

std::string PercentToDisplay(double percent) { return Decimals(percent, 1) + "%"; }
