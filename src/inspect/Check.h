#pragma once
#include <string>
#include <vector>

// Checks whether the tables, dialogues and other content fit together. If there are mistakes,
// throws ContentError with a list of them. With the argument --json, returns the list instead.
std::string InspectContentErrors(const std::vector<std::string>& arguments);
