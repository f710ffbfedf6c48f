#pragma once
#include <string>
#include <string_view>

struct TreasureMeta;

// Texts contain terms of the game as tags, such as <灼烧>. Replaces each tag by a new line that
// explains the term.
std::string ExpandTerms(std::string text);
// Returns what the treasure does, as an item of a list.
std::string GetDescription(const TreasureMeta& treasure);
bool IsGameTerm(std::string_view name);
