#pragma once
#include <string>
#include <string_view>

struct TreasureMeta;

// Texts mark terms of the game with tags, such as <灼烧>. Replaces each tag by a new line with the
// term and its explanation.
std::string ExpandTerms(std::string text);
// Returns what the treasure does, with a bullet in front.
std::string GetDescription(const TreasureMeta& treasure);
bool IsGameTerm(std::string_view name);
