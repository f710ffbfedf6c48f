#pragma once
#include <string>
#include <string_view>

struct TreasureMeta;

// Words of the game stand in its texts as <灼烧>. Players see each explained on a line of its own.
std::string ExpandTerms(std::string text);
std::string GetDescription(const TreasureMeta& treasure);  // what it does, as a line of a list
bool IsTerm(std::string_view name);
