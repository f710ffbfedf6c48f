#pragma once
#include <string>
#include <string_view>

struct TreasureMeta;

// Texts contain terms of the game as tags, such as <灼烧>. Each explanation gets a line of its own.
std::string ExpandTerms(std::string text);  // replaces the tags by explanations of the terms
// Returns what the treasure does, as an item of a list.
std::string GetDescription(const TreasureMeta& treasure);
bool IsGameTerm(std::string_view name);
