#pragma once
#include <string>
#include <vector>

// Simulates which levels equipment reaches by chance: distributes a number of finds among a number
// of kinds, and prints how many kinds reach each of the highest levels.
std::string GetEquipLevel(const std::vector<std::string>& arguments);
