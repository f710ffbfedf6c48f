#pragma once
#include <string>
#include <vector>

// The arguments are the number of items that a player finds, and the number of different items
// among them. Prints how many of the different items reach each of the highest levels.
std::string GetEquipLevel(const std::vector<std::string>& arguments);  // simulates random finds
