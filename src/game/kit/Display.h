#pragma once
#include <string>

// Numbers as players read them: rounded to the nearest, halves away from zero.
std::string FloatToDisplay(float value, bool asPercent = false);  // 0.125 is 0.13, or 12.5%
std::string AttackSpeedToDisplay(float value);                    // 1 is 1.00, 0.8333 is 0.833
std::string PercentToDisplay(float valuePercent);                 // 12.34 is 12.3%
