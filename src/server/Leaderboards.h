#pragma once

class GameServer;

// Updates the leaderboards if a new day has started; call this between requests.
void UpdateLeaderboardsOnNewDay(GameServer& server);
