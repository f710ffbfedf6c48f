#pragma once
#include <string>

// Formats numbers as players see them. Halves are rounded away from zero.
std::string FloatToDisplay(float value, bool asPercent = false);  // "3", "0.13", "12.5%"
std::string AttackSpeedToDisplay(float value);                    // "1.00", "0.833"
std::string PercentToDisplay(double percent);                     // "12.3%"
