#include "game/kit/Display.h"

#include <cmath>
#include <cstdio>

static std::string Show(float value, int fewestDecimals, int mostDecimals) {
    const double scale = std::pow(10, mostDecimals);
    const double rounded = std::round(double(value) * scale) / scale + 0.0;  // never -0
    char digits[64];
    std::snprintf(digits, sizeof digits, "%.*f", mostDecimals, rounded);
    std::string text = digits;
    for (int spare = mostDecimals - fewestDecimals; spare > 0 && text.back() == '0'; --spare)
        text.pop_back();
    if (text.back() == '.') text.pop_back();
    return text;
}

std::string FloatToDisplay(float value, bool asPercent) {
    return asPercent ? Show(value * 100, 0, 2) + "%" : Show(value, 0, 2);
}

std::string AttackSpeedToDisplay(float value) { return Show(value, 2, 3); }

std::string PercentToDisplay(float valuePercent) { return Show(valuePercent, 0, 1) + "%"; }
