#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "server/Ranking.h"

class Database;

enum class RankedBy { Medals, EquipScore, SeasonScore };

// Rankings of all players whom others can see. They are kept in memory, because requests must not
// read the whole table `player`.
class PlayerRankings {
public:
    explicit PlayerRankings(Database& database);  // loads the rankings

    // Returns the current ranking of all players. For season scores, `group` is the ID of the
    // season. Otherwise, it can be a province.
    const Ranking& GetRanking(RankedBy value, std::optional<std::int32_t> group = {}) const {
        return FindRanking(rankings, {value, group});
    }
    // Returns the latest season before this one in which players have fought, or 0.
    std::int32_t FindSeasonBefore(std::int32_t season) const;

    // The leaderboards for medals and equipment scores are updated every morning. Only when players
    // appear, disappear or move to another province, they change at once.
    const Ranking& GetLeaderboard(RankedBy value, std::optional<std::int32_t> province) const {
        return FindRanking(leaderboards, {value, province});
    }
    // Returns the player's place on this leaderboard, or nothing if they are not on it.
    std::optional<Ranking::Entry> FindOnLeaderboard(RankedBy value,
                                                    std::optional<std::int32_t> province,
                                                    std::int32_t player) const;
    // Returns the start of the day on which the leaderboards were updated, or 0 before the first
    // update.
    std::int64_t GetLeaderboardDay() const { return leaderboardDay; }
    void UpdateLeaderboards(std::int64_t day);

    // Calls `change`, which changes or deletes the player's row in the table `player`.
    void ChangePlayer(std::int32_t player, const std::function<void()>& change);

    // The rankings only contain changes that were committed.
    void OnTransactionCommitted();
    void OnTransactionRolledBack();

private:
    using Key = std::pair<RankedBy, std::optional<std::int32_t>>;  // the value and the group
    using Rankings = std::map<Key, Ranking>;

    struct RankedPlayer {
        std::int32_t id, medal, equipScore, province;
        std::int32_t season, seasonScore;  // `season` is 0 if the player has not fought in it
        bool operator==(const RankedPlayer&) const = default;
    };
    // A player before and after a change. Empty while they are not visible to others.
    struct Change {
        std::optional<RankedPlayer> before, after;
    };
    struct Place {
        Key ranking;
        Ranking::Entry entry;
        bool operator==(const Place&) const = default;
    };

    std::optional<RankedPlayer> ReadPlayer(std::int32_t id) const;
    // Returns the player with the values that the leaderboards show.
    std::optional<RankedPlayer> ReadLeaderboardPlayer(std::int32_t id) const;
    static std::vector<Place> GetPlaces(const std::optional<RankedPlayer>& player);
    static void ApplyChange(Rankings& rankings, const Change& change);
    static const Ranking& FindRanking(const Rankings& rankings, const Key& key);
    void CopyRankingsToLeaderboards();

    Database& database;
    Rankings rankings, leaderboards;
    std::int64_t leaderboardDay = 0;
    // What changes when the transaction is committed.
    std::vector<Change> rankingChanges, leaderboardChanges;
    std::optional<std::int64_t> nextLeaderboardDay;
};
