#pragma once
#include "engine/core/Task.h"

class App;

// Opens the leaderboard for the highest levels or for the best equipment.
void OpenLeaderboard(App& app, bool isLevel);

// Loads the ranked season. If that fails, returns false and shows a toast.
Task<bool> FetchRankedSeason(App& app);

// Opens the screen for ranked duels, with leaderboards and the search for opponents. Call
// `FetchRankedSeason` first: it loads the data for this screen and for that with the rewards.
void OpenRankedDuelScreen(App& app);
// Opens the screen with the rewards for ranked duels.
void OpenSeasonRewards(App& app);

// Starts a ranked duel against the boss that copies `userId`, one of the offered opponents, or a
// rematch if `revengeRecordId` is set. The player has to confirm if it costs star dust. Call
// `FetchRankedSeason` first, because the price depends on the number of today's duels.
void ChallengePlayer(App& app, int userId, int revengeRecordId = 0);
