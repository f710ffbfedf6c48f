#pragma once
#include <string>
#include <vector>

// Print the rooms of the game or of a run, for designers.
std::string InspectGrids(const std::vector<std::string>& arguments);
std::string InspectRun(const std::vector<std::string>& arguments);
