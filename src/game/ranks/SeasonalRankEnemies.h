#pragma once
#include <string>

// The best 200 players of a season do not see who their opponents are: names and photos are hidden,
// and scores are only approximate.
constexpr bool HasReachTop200(int rank) { return rank < 201; }
std::string FormatApproximateScore(int score);  // returns "1200+" for 1234
// returns "6000+" for this and all higher scores
std::string FormatApproximateEquipScore(int score);
