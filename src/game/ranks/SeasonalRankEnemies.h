#pragma once
#include <string>

// Returns whether this is one of the best 200 ranks; also true for 0 (no rank). These players do
// not see who their opponents are, and only see approximate scores.
constexpr bool IsInTop200(int rank) { return rank < 201; }
std::string FormatApproximateScore(int score);  // returns "1200+" for 1234
// returns "6000+" for 6000 and all higher scores
std::string FormatApproximateEquipScore(int score);
