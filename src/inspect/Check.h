#pragma once
#include <string>
#include <vector>

// Checks whether the tables and dialogues that the programs read fit together. Throws ContentError
// with a list of the mistakes.
std::string InspectContentErrors(const std::vector<std::string>& arguments);
