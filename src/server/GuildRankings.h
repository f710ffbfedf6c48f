#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "server/Ranking.h"

class Database;

// Orders the guilds by their scores in the guild war, and finds opponents for them. The order is
// kept in memory, because requests must not read all guilds. If a transaction is rolled back, the
// order returns to its previous state, too.
class GuildRankings {
public:
    static constexpr int minScore = 1000;  // each guild's score at the start of a season

    explicit GuildRankings(Database& database);  // reads all guilds

    const Ranking& GetRanking() const { return state.ranked.all; }
    // Returns the guild's entry in the ranking, or nothing if the guild does not exist.
    std::optional<Ranking::Entry> FindEntry(std::int32_t guild) const;
    void SetScore(std::int32_t guild, int score);
    // Calls `change`, which changes the guild's members in the database, or deletes the guild.
    void ChangeGuild(std::int32_t guild, const std::function<void()>& change);

    std::int32_t GetSeason() const { return state.season; }  // 0 before the first season
    void StartSeason(std::int32_t season);                   // resets the scores of all guilds

    std::int64_t GetDay() const { return state.day; }  // start of the latest day of the war, or 0
    void StartDay(std::int64_t day);                   // from now on, no guild is paired
    // The guilds that are not paired yet today, but have enough members for the war.
    const Ranking& GetGuildsToPair() const { return state.unpaired.complete; }
    // Returns the best guild that is not paired yet, or 0. Those with too few members come last.
    std::int32_t GetNextUnpairedGuild() const;
    // Marks the guild and its neighbour in the ranking as paired, and returns both, the better one
    // first. Returns a guild with too few members alone. Returns nothing if the guild is already
    // paired, or if there is no other guild left.
    std::vector<std::int32_t> TakePair(std::int32_t guild);
    // Marks one guild as paired. Returns false if it already was.
    bool MarkAsPaired(const Ranking::Entry& guild);

    // Call one of these when the database has ended a transaction.
    void OnTransactionCommitted() { stateBeforeTransaction.reset(); }
    void OnTransactionRolledBack();

private:
    struct Guild {
        Ranking::Entry entry;
        bool isComplete;  // whether the guild has enough members for the war
    };
    struct GuildLists {
        Ranking all, complete;
        void Add(const Guild& guild);
        bool Remove(const Ranking::Entry& guild);  // returns whether the guild was in the lists
    };
    struct State {
        GuildLists ranked;
        GuildLists unpaired;  // the guilds that are not paired yet today
        std::int32_t season = 0;
        std::int64_t day = 0;
    };

    std::vector<Guild> ReadGuilds(std::int32_t firstId, std::int32_t lastId) const;
    State& GetStateForUpdate();

    Database& database;
    State state;
    std::optional<State> stateBeforeTransaction;  // set by the first change in a transaction
};
