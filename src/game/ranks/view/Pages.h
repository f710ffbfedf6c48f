#pragma once
#include "engine/core/Task.h"

class App;

// The players of the highest levels, or of the best equipment: in the own province and in the
// world.
void OpenLeaderboard(App& app, bool isLevel);

// Fetches how the player stands in the ranked season, and tells them when nobody answers.
Task<bool> FetchSeason(App& app);

// Both need the season's record: how the player stands, its boards and the way to an opponent, and
// what ranked battles bring, more of it for who has the season's pass.
void ShowSeasonalRank(App& app);
void OpenSeasonRewards(App& app);

// Begins a ranked duel against that player; with the record of a lost fight, to make good for it.
// Players are asked first when it costs star dust.
void Challenge(App& app, int userId, int revengeRecordId = 0);
