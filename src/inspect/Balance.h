#pragma once
#include <string>
#include <vector>

// How real battles go when bots play them, with the tables as they are.
std::string InspectBalance(const std::vector<std::string>& arguments);
