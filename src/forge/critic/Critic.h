#pragma once
#include <string>
#include <vector>

#include "forge/sounds/TuneArrangement.h"

// Returns likely mistakes in a tune, such as dissonant notes, each with its section, bar and beat.
// Some of the reported notes may be intended.
std::vector<std::string> FindTuneIssues(const Tune& tune, const TuneArrangement& arrangement);
