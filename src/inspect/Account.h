#pragma once
#include <string>
#include <vector>

// What designers may ask about equipment and players.
std::string InspectPiece(const std::vector<std::string>& arguments);
std::string InspectAccount(const std::vector<std::string>& arguments);
