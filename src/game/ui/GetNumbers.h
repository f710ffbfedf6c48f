#pragma once
#include <string_view>
#include <vector>

// Returns all numbers in a text: 12 and 3 for the link "GemId:12,GemIdx:3". A number that is too
// large for an int becomes 0.
std::vector<int> GetNumbers(std::string_view text);
