#pragma once
#include <string>
#include <vector>

// Describe the rooms of the game or of a run, for designers.
std::string InspectRoomGrids(const std::vector<std::string>& arguments);
std::string InspectRoomsOfRun(const std::vector<std::string>& arguments);
