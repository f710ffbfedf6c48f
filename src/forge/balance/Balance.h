#pragma once
#include <string>
#include <vector>

// How some thousand runs go with the tables as they are.
std::string InspectBalance(const std::vector<std::string>& arguments);
