#pragma once
#include <string_view>
#include <vector>

// Each run of digits in a text, such as the link "GemId:12,GemIdx:3". One too long for an integer
// is 0.
std::vector<int> GetNumbers(std::string_view text);
