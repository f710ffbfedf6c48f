#pragma once
#include <string>
#include <vector>

// How far equipment gets by chance alone: so many finds are spread over so many kinds of it, and
// each kind's finds make its level.
std::string GetEquipLevel(const std::vector<std::string>& arguments);
