#pragma once
#include <string>
#include <vector>

// How real battles go when bots play them, with the tables as they are.
std::string InspectBalance(const std::vector<std::string>& arguments);

// Ranked duels of two players dressed alike: one of them plays, the other was recorded.
std::string InspectDuels(const std::vector<std::string>& arguments, bool asJson);
