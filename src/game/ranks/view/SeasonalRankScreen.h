#pragma once
#include "engine/core/Task.h"

class App;

// Fetches how the player stands in the ranked season, and tells them when nobody answers.
Task<bool> FetchSeason(App& app);

// The ranked season: how the player stands in it, its boards, and the way to an opponent. The
// season's record must have been loaded.
void ShowSeasonalRank(App& app);
