#pragma once
#include <string>

// The best 200 of a season don't know whom they will meet: names and photos are hidden, and scores
// are only about right.
constexpr bool HasReachTop200(int rank) { return rank < 201; }
std::string FormatApproximateScore(int score);       // "1200+"
std::string FormatApproximateEquipScore(int score);  // "6000+" at most
