#include "game/data/NumberTexts.h"

#include <cmath>
#include <cstdio>

// Formats a number with up to `maxDecimals` decimals. Removes zeros at the end, but keeps at least
// `minDecimals` decimals.
static std::string FormatDecimals(double value, int maxDecimals, int minDecimals = 0) {
    const double unit = std::pow(10, maxDecimals);
    char digits[64];
    int length =
        std::snprintf(digits, sizeof digits, "%.*f", maxDecimals, std::round(value * unit) / unit);
    for (int removableZeros = maxDecimals - minDecimals;
         removableZeros > 0 && digits[length - 1] == '0'; --removableZeros)
        --length;
    if (digits[length - 1] == '.') --length;
    const std::string text(digits, length);
    return text == "-0" ? "0" : text;
}

std::string FloatToDisplay(float value, bool asPercent) {
    return asPercent ? FormatDecimals(value * 100, 2) + "%" : FormatDecimals(value, 2);
}

std::string AttackSpeedToDisplay(float value) { return FormatDecimals(value, 3, 2); }

std::string PercentToDisplay(double percent) { return FormatDecimals(percent, 1) + "%"; }
