#include "server/PlayerRankings.h"

#include <algorithm>

#include "server/Database.h"

// The table `standing` contains the values that the leaderboards show, but only for players who
// have changed since this morning. Players with -1 medals were not visible to others then.
static constexpr std::int32_t notOnLeaderboards = -1;

PlayerRankings::PlayerRankings(Database& database) : database(database) {
    std::map<Key, std::vector<Ranking::Entry>> entries;
    for (const auto& [id, medal, equipScore, province, season, seasonScore] :
         database.Query<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
                        std::int32_t>("SELECT id, medal, equipScore, province, season, seasonScore "
                                      "FROM player WHERE isListed"))
        for (const Place& place :
             GetPlaces(RankedPlayer{id, medal, equipScore, province, season, seasonScore}))
            entries[place.ranking].push_back(place.entry);
    for (auto& [key, rankingEntries] : entries)
        rankings.emplace(key, Ranking(std::move(rankingEntries)));

    leaderboardDay =
        database.QueryValue<std::int64_t>("SELECT value FROM setting WHERE name = 'boards'")
            .value_or(0);
    CopyRankingsToLeaderboards();
    // The index `listed` contains all columns of both queries, so that SQLite does not read the
    // rows of the table `player`, which are long.
    for (const auto& [id, province, medal, equipScore, shownMedal, shownScore] :
         database.Query<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
                        std::int32_t>(
             "SELECT id, province, player.medal, equipScore, standing.medal, score "
             "FROM standing CROSS JOIN player INDEXED BY listed USING (id) WHERE isListed")) {
        Change change{.before = RankedPlayer{id, medal, equipScore, province}};
        if (shownMedal != notOnLeaderboards)
            change.after = RankedPlayer{id, shownMedal, shownScore, province};
        ApplyChange(leaderboards, change);
    }
}

std::int32_t PlayerRankings::FindSeasonBefore(std::int32_t season) const {
    const auto next = rankings.lower_bound({RankedBy::SeasonScore, season});
    if (next == rankings.begin()) return 0;
    const auto& [value, group] = std::prev(next)->first;
    return value == RankedBy::SeasonScore ? *group : 0;
}

std::optional<Ranking::Entry> PlayerRankings::FindOnLeaderboard(
    RankedBy value, std::optional<std::int32_t> province, std::int32_t player) const {
    for (const Place& place : GetPlaces(ReadLeaderboardPlayer(player)))
        if (place.ranking == Key(value, province)) return place.entry;
    return {};
}

void PlayerRankings::UpdateLeaderboards(std::int64_t day) {
    database.Execute("DELETE FROM standing");
    database.Execute("INSERT OR REPLACE INTO setting VALUES ('boards', ?)", day);
    nextLeaderboardDay = day;
}

void PlayerRankings::CopyRankingsToLeaderboards() {
    leaderboards = rankings;
    std::erase_if(leaderboards,
                  [](const auto& item) { return item.first.first == RankedBy::SeasonScore; });
}

void PlayerRankings::ChangePlayer(std::int32_t id, const std::function<void()>& change) {
    const auto before = ReadPlayer(id), shownBefore = ReadLeaderboardPlayer(id);
    change();
    const auto after = ReadPlayer(id);
    if (before == after) return;
    database.Execute("INSERT OR IGNORE INTO standing (id, medal, score) VALUES (?, ?, ?)", id,
                     before ? before->medal : notOnLeaderboards, before ? before->equipScore : 0);
    rankingChanges.push_back({before, after});
    leaderboardChanges.push_back({shownBefore, ReadLeaderboardPlayer(id)});
}

void PlayerRankings::OnTransactionCommitted() {
    if (nextLeaderboardDay) {
        leaderboardDay = *nextLeaderboardDay;
        CopyRankingsToLeaderboards();
    }
    for (const Change& change : rankingChanges) ApplyChange(rankings, change);
    for (const Change& change : leaderboardChanges) ApplyChange(leaderboards, change);
    OnTransactionRolledBack();
}

void PlayerRankings::OnTransactionRolledBack() {
    rankingChanges.clear();
    leaderboardChanges.clear();
    nextLeaderboardDay.reset();
}

std::optional<PlayerRankings::RankedPlayer> PlayerRankings::ReadPlayer(std::int32_t id) const {
    const auto rows =
        database.Query<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t>(
            "SELECT medal, equipScore, province, season, seasonScore FROM player "
            "WHERE id = ? AND isListed",
            id);
    if (rows.empty()) return {};
    const auto& [medal, equipScore, province, season, seasonScore] = rows[0];
    return RankedPlayer{id, medal, equipScore, province, season, seasonScore};
}

std::optional<PlayerRankings::RankedPlayer> PlayerRankings::ReadLeaderboardPlayer(
    std::int32_t id) const {
    const auto rows = database.Query<std::int32_t, std::int32_t, std::int32_t>(
        "SELECT ifnull(standing.medal, player.medal), ifnull(score, equipScore), province "
        "FROM player LEFT JOIN standing USING (id) WHERE player.id = ? AND isListed",
        id);
    if (rows.empty()) return {};
    const auto& [medal, equipScore, province] = rows[0];
    if (medal == notOnLeaderboards) return {};
    return RankedPlayer{id, medal, equipScore, province};
}

std::vector<PlayerRankings::Place> PlayerRankings::GetPlaces(
    const std::optional<RankedPlayer>& player) {
    if (!player) return {};
    const std::int32_t id = player->id;
    const Ranking::Entry medals{player->medal, id}, equipScore{player->equipScore, id};
    std::vector<Place> places{{{RankedBy::Medals, {}}, medals},
                              {{RankedBy::Medals, player->province}, medals},
                              {{RankedBy::EquipScore, {}}, equipScore},
                              {{RankedBy::EquipScore, player->province}, equipScore}};
    if (player->season != 0)
        places.push_back({{RankedBy::SeasonScore, player->season}, {player->seasonScore, id}});
    return places;
}

void PlayerRankings::ApplyChange(Rankings& rankings, const Change& change) {
    const std::vector<Place> oldPlaces = GetPlaces(change.before),
                             newPlaces = GetPlaces(change.after);
    for (const Place& place : oldPlaces) {
        if (std::ranges::count(newPlaces, place) > 0) continue;
        Ranking& ranking = rankings[place.ranking];
        ranking.Remove(place.entry);
        if (ranking.Size() == 0) rankings.erase(place.ranking);
    }
    for (const Place& place : newPlaces)
        if (std::ranges::count(oldPlaces, place) == 0) rankings[place.ranking].Add(place.entry);
}

const Ranking& PlayerRankings::FindRanking(const Rankings& rankings, const Key& key) {
    static const Ranking noPlayers;
    const auto found = rankings.find(key);
    return found == rankings.end() ? noPlayers : found->second;
}
