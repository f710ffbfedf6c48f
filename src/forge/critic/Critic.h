#pragma once
#include <string>
#include <vector>

#include "forge/sounds/TuneArrangement.h"

// Returns likely mistakes in a tune, such as dissonant notes, each with its section, bar and beat.
// This helps authors who cannot listen to the tune. A few of the reported notes may be
// intended, but many of them mean that something is wrong.
std::vector<std::string> FindTuneIssues(const Tune& tune, const TuneArrangement& arrangement);
