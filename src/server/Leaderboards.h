#pragma once
#include <cstdint>
#include <vector>

class GameServer;

// The leaderboards for level and equipment, which are updated every morning. They are stored in the
// database and cached here.
class Leaderboards {
public:
    struct LeaderboardEntry {
        std::int32_t player;
        std::int32_t province;
        std::int32_t value;  // medals or equipment score
        bool isOnLeaderboards = true;
    };
    // The players of a leaderboard, the best one first. Of players with equal values, the one with
    // the older account comes first.
    using Leaderboard = std::vector<LeaderboardEntry>;

    explicit Leaderboards(GameServer& server) : server(server) {}

    const Leaderboard& GetLevelLeaderboard() { return LoadLeaderboards(), levelLeaderboard; }
    const Leaderboard& GetEquipmentLeaderboard() {
        return LoadLeaderboards(), equipmentLeaderboard;
    }

    // Updates the leaderboards if a new day has started; call this between requests.
    void RebuildLeaderboardsOnNewDay();
    // Updates the player's province on the leaderboards, and whether the player is shown at all.
    void UpdatePlayerOnLeaderboards(std::int32_t player);

private:
    void LoadLeaderboards();

    GameServer& server;
    std::int64_t leaderboardDay = 0;  // start of the day whose leaderboards are loaded, or 0
    Leaderboard levelLeaderboard, equipmentLeaderboard;
};
