#pragma once

class App;

// What ranked battles of this season bring: moon dust for all, and more for who has the season's
// pass. The season's record must have been loaded.
void OpenSeasonRewards(App& app);
