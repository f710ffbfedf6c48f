#pragma once
#include <string>
#include <vector>

// Whether the tables and dialogues that the programs read fit together. Throws ContentError with
// what does not.
std::string InspectCheck(const std::vector<std::string>& arguments);
