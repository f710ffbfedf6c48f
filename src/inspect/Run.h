#pragma once
#include <string>
#include <vector>

// What designers may ask about rooms.
std::string InspectGrids(const std::vector<std::string>& arguments);
std::string InspectRun(const std::vector<std::string>& arguments);
