#pragma once

class App;

// The ranked season: how the player stands in it, its boards, and the way to an opponent. The
// season's record must have been loaded.
void ShowSeasonalRank(App& app);
