#include <doctest/doctest.h>

#include <set>

#include "server/Database.h"
#include "server/GuildRankings.h"
#include "tests/TestFolder.h"

// Creates 40 guilds with 5 members each. Every fourth guild has only 4, too few for the war.
static void CreateGuilds(Database& database) {
    database.Execute(
        "INSERT INTO guild (id, name, leader, announce, avatar, warScore) "
        "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number LIMIT 40) "
        "SELECT n, n, 1, '', '', 1000 + n * 7 % 9 FROM number");
    database.Execute(
        "INSERT INTO player (openId, isListed, name, medal, equipScore, province, season, "
        "seasonScore, guild, record) "
        "WITH member(n) AS (VALUES (1), (2), (3), (4), (5)) "
        "SELECT guild.id || '.' || n, 1, '', 0, 0, 0, 0, 0, guild.id, '' FROM guild, member "
        "WHERE guild.id % 4 > 0 OR n < 5");
    database.Commit();
}

TEST_CASE("guilds fight their neighbours in the ranking, whichever of them is paired first") {
    const TestFolder folder;
    Database database(folder.path / "game.db");
    CreateGuilds(database);
    using Pair = std::vector<std::int32_t>;
    std::set<Pair> expectedPairs, pairs;
    Pair neighbours;
    for (const auto& [guild] : database.Query<std::int32_t>(
             "SELECT id FROM guild WHERE id % 4 > 0 ORDER BY warScore DESC, id")) {
        neighbours.push_back(guild);
        if (neighbours.size() == 2) expectedPairs.insert(std::exchange(neighbours, {}));
    }
    for (std::int32_t guild = 4; guild <= 40; guild += 4) expectedPairs.insert({guild});

    constexpr std::int64_t today = 1000;
    const auto pairGuild = [&](GuildRankings& rankings, std::int32_t guild) {
        const Pair pair = rankings.TakePair(guild);
        if (pair.empty()) return;
        CHECK(pairs.insert(pair).second);
        database.Execute("INSERT INTO meeting (day, guildA, guildB, isOver) VALUES (?, ?, ?, 0)",
                         today, pair[0], pair.size() == 2 ? pair[1] : 0);
        database.Commit();
        rankings.OnTransactionCommitted();
    };
    GuildRankings rankings(database);
    rankings.StartDay(today);
    rankings.TakePair(1);
    database.Rollback();
    rankings.OnTransactionRolledBack();
    CHECK(rankings.GetDay() == 0);

    rankings.StartDay(today);
    for (const std::int32_t guild : {30, 17, 4, 30, 9}) pairGuild(rankings, guild);
    GuildRankings afterRestart(database);
    while (const std::int32_t guild = afterRestart.GetNextUnpairedGuild())
        pairGuild(afterRestart, guild);
    CHECK(pairs == expectedPairs);
    CHECK(GuildRankings(database).GetNextUnpairedGuild() == 0);
}
