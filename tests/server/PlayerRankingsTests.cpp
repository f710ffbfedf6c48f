#include <algorithm>

#include "tests/server/World.h"

namespace {

using Entries = std::vector<Ranking::Entry>;

// Sorts all players. Takes a query for their values and IDs.
template <class... Values>
Entries SortPlayers(Database& database, const std::string& query, const Values&... values) {
    Entries entries;
    for (const auto& [value, id] : database.Query<std::int32_t, std::int32_t>(
             "SELECT value, id FROM (" + query + ") ORDER BY value DESC, id", values...))
        entries.push_back({value, id});
    return entries;
}

struct RankedColumn {
    RankedBy value;
    std::string name;
};
const RankedColumn rankedColumns[] = {{RankedBy::Medals, "medal"},
                                      {RankedBy::EquipScore, "equipScore"}};
constexpr int provinces = 3;

bool HasCorrectRankings(Database& database, const PlayerRankings& rankings) {
    bool isCorrect = true;
    const auto check = [&](const Ranking& ranking, const Entries& expected) {
        isCorrect = isCorrect && ranking.GetEntries(0, ranking.Size()) == expected;
    };
    for (const auto& [value, column] : rankedColumns) {
        const std::string visible = " FROM player WHERE isListed",
                          current = "SELECT id, " + column + " AS value" + visible,
                          shown = "SELECT id, morning." + column +
                                  " AS value FROM morning JOIN player USING (id) WHERE isListed";
        check(rankings.GetRanking(value), SortPlayers(database, current));
        check(rankings.GetLeaderboard(value, {}), SortPlayers(database, shown));
        for (int province = 1; province <= provinces; ++province) {
            check(rankings.GetRanking(value, province),
                  SortPlayers(database, current + " AND province = ?", province));
            check(rankings.GetLeaderboard(value, province),
                  SortPlayers(database, shown + " AND province = ?", province));
        }
    }
    for (const auto& [season] : database.Query<std::int32_t>("SELECT DISTINCT season FROM player"))
        if (season != 0)
            check(rankings.GetRanking(RankedBy::SeasonScore, season),
                  SortPlayers(database,
                              "SELECT id, seasonScore AS value FROM player WHERE season = ?",
                              season));
    return isCorrect;
}

}  // namespace

TEST_CASE("players have the same ranks as in a list of all players, whatever has changed") {
    World world;
    GameServer& server = world.server;
    Database& database = server.database;
    RandomSource random(1);
    const auto randomBelow = [&](int limit) { return RandomBelow(limit, random); };
    std::vector<std::int32_t> players;

    const auto changePlayer = [&](PlayerRecord& player) {
        StructProfile& profile = player.me.profile;
        switch (randomBelow(6)) {
            case 0:
                profile.medal = randomBelow(10);
                break;
            case 1:
                profile.score = randomBelow(10);
                break;
            case 2:
                profile.city = 100 * (1 + randomBelow(provinces));
                break;
            case 3:
                profile.banned = randomBelow(2);
                break;
            case 4:
                profile.name = randomBelow(5) == 0 ? "" : "a";
                break;
            default:
                player.seasonalRank = {.myScore = randomBelow(10), .battleTotal = 1};
        }
    };
    // Copies all players, as the leaderboards must show them until the next morning.
    const auto startDay = [&] {
        database.Execute("DROP TABLE IF EXISTS morning");
        database.Execute(
            "CREATE TABLE morning AS SELECT id, medal, equipScore FROM player WHERE isListed");
        database.Commit();
    };

    startDay();
    server.players.rankings.UpdateLeaderboards(1);
    server.Commit();
    for (int step = 0; step < 1'000; ++step) {
        CAPTURE(step);
        if (players.size() < 30) {
            players.push_back(server.players.Add("player " + std::to_string(step)).Id());
            server.Commit();
        }
        for (int change = randomBelow(4); change > 0; --change)
            changePlayer(*server.players.FindForUpdate(players[randomBelow(std::ssize(players))]));
        if (randomBelow(20) == 0) server.players.Remove(players[0]);
        if (randomBelow(4) == 0) {
            // The changes may have reached the database before an error occurred.
            if (randomBelow(2) == 0) server.players.SaveChanges();
            server.Rollback();
        } else {
            server.Commit();
        }
        std::erase_if(players, [&](std::int32_t id) { return !server.players.Find(id); });
        if (randomBelow(50) == 0) {
            startDay();
            server.MoveClock((1 + randomBelow(20)) * day);
            server.HandleRequest({"POST", "/", "", "", ""});
        }
        REQUIRE(HasCorrectRankings(database, server.players.rankings));
        // A server that starts now loads the same rankings.
        if (step % 10 == 0) REQUIRE(HasCorrectRankings(database, PlayerRankings(database)));
    }
}
