#pragma once
#include <string>
#include <vector>

// Simulates a player who finds random items in chests. The arguments are the number of finds, and
// the number of different items that the chests can contain. Returns a text with the number of
// items that are at each level from 7 to 10 afterwards.
std::string GetEquipLevel(const std::vector<std::string>& arguments);
