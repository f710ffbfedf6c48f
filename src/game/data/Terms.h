#pragma once
#include <string>
#include <string_view>

// Words of the game stand in its texts as <灼烧>. Players see each explained on a line of its own.
std::string ExpandTerms(std::string text);
bool IsTerm(std::string_view name);
