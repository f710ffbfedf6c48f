#include "server/GuildRankings.h"

#include <limits>
#include <utility>

#include "server/Database.h"
#include "server/GuildMatchups.h"

void GuildRankings::GuildLists::Add(const Guild& guild) {
    all.Add(guild.entry);
    if (guild.isComplete) complete.Add(guild.entry);
}

bool GuildRankings::GuildLists::Remove(const Ranking::Entry& guild) {
    const int size = all.Size();
    all.Remove(guild);
    complete.Remove(guild);
    return all.Size() < size;
}

GuildRankings::GuildRankings(Database& database) : database(database) {
    const auto readSetting = [&](const char* name) {
        return database.QueryValue<std::int64_t>("SELECT value FROM setting WHERE name = ?", name)
            .value_or(0);
    };
    state.season = static_cast<std::int32_t>(readSetting("warSeason"));
    state.day =
        database.QueryValue<std::int64_t>("SELECT day FROM meeting ORDER BY id DESC LIMIT 1")
            .value_or(0);
    for (const Guild& guild : ReadGuilds(1, std::numeric_limits<std::int32_t>::max()))
        state.ranked.Add(guild);
    // The previous server may have ended before it had paired all guilds.
    if (state.day == 0 || readSetting("warPairing") != state.day) return;
    state.unpaired = state.ranked;
    for (const auto& [guildA, guildB] : database.Query<std::int32_t, std::int32_t>(
             "SELECT guildA, guildB FROM meeting WHERE day = ?", state.day))
        for (const std::int32_t guild : {guildA, guildB})
            if (const auto entry = FindEntry(guild)) state.unpaired.Remove(*entry);
}

std::vector<GuildRankings::Guild> GuildRankings::ReadGuilds(std::int32_t firstId,
                                                            std::int32_t lastId) const {
    std::vector<Guild> guilds;
    for (const auto& [id, score, members] :
         database.Query<std::int32_t, std::int32_t, std::int32_t>(
             "SELECT id, iif(warSeason = ?, warScore, ?), "
             "(SELECT count(*) FROM player WHERE guild = guild.id) "
             "FROM guild WHERE id BETWEEN ? AND ?",
             state.season, minScore, firstId, lastId))
        guilds.push_back({{score, id}, members >= defendersPerGuild});
    return guilds;
}

std::optional<Ranking::Entry> GuildRankings::FindEntry(std::int32_t id) const {
    const std::vector<Guild> found = ReadGuilds(id, id);
    return found.empty() ? std::nullopt : std::optional(found[0].entry);
}

GuildRankings::State& GuildRankings::GetStateForUpdate() {
    if (!stateBeforeTransaction) stateBeforeTransaction = state;
    return state;
}

void GuildRankings::OnTransactionRolledBack() {
    if (stateBeforeTransaction) state = *std::exchange(stateBeforeTransaction, {});
}

void GuildRankings::ChangeGuild(std::int32_t id, const std::function<void()>& change) {
    State& newState = GetStateForUpdate();
    bool wasUnpaired = false;
    for (const Guild& guild : ReadGuilds(id, id)) {
        newState.ranked.Remove(guild.entry);
        wasUnpaired = newState.unpaired.Remove(guild.entry);
    }
    change();
    for (const Guild& guild : ReadGuilds(id, id)) {
        newState.ranked.Add(guild);
        if (wasUnpaired) newState.unpaired.Add(guild);
    }
}

void GuildRankings::SetScore(std::int32_t guild, int score) {
    ChangeGuild(guild, [&] {
        database.Execute("UPDATE guild SET warScore = ?, warSeason = ? WHERE id = ?", score,
                         state.season, guild);
    });
}

static Ranking ResetScores(const Ranking& guilds) {
    std::vector<Ranking::Entry> entries = guilds.GetEntries(0, guilds.Size());
    for (Ranking::Entry& guild : entries) guild.score = GuildRankings::minScore;
    return Ranking(std::move(entries));
}

void GuildRankings::StartSeason(std::int32_t season) {
    database.Execute("INSERT OR REPLACE INTO setting VALUES ('warSeason', ?)", season);
    State& newState = GetStateForUpdate();
    newState.season = season;
    newState.ranked = {ResetScores(newState.ranked.all), ResetScores(newState.ranked.complete)};
}

void GuildRankings::StartDay(std::int64_t day) {
    database.Execute("INSERT OR REPLACE INTO setting VALUES ('warPairing', ?)", day);
    State& newState = GetStateForUpdate();
    newState.day = day;
    newState.unpaired = newState.ranked;
}

std::int32_t GuildRankings::GetNextUnpairedGuild() const {
    for (const Ranking* guilds : {&state.unpaired.complete, &state.unpaired.all})
        if (guilds->Size() > 0) return (*guilds)[0].id;
    return 0;
}

std::vector<std::int32_t> GuildRankings::TakePair(std::int32_t id) {
    if (state.unpaired.all.Size() == 0) return {};
    const auto guild = FindEntry(id);
    if (!guild) return {};
    const Ranking& complete = state.unpaired.complete;
    const int index = complete.CountBefore(*guild);
    const bool isComplete = index < complete.Size() && complete[index] == *guild;
    if (!isComplete) return MarkAsPaired(*guild) ? std::vector{id} : std::vector<std::int32_t>();
    // The first two guilds are a pair, and the next two. Removing a pair does not change the
    // others.
    const int first = index / 2 * 2;
    if (first + 1 == complete.Size()) {
        MarkAsPaired(*guild);
        return {};
    }
    const Ranking::Entry a = complete[first], b = complete[first + 1];
    MarkAsPaired(a);
    MarkAsPaired(b);
    return {a.id, b.id};
}

bool GuildRankings::MarkAsPaired(const Ranking::Entry& guild) {
    GuildLists& unpaired = GetStateForUpdate().unpaired;
    if (!unpaired.Remove(guild)) return false;
    if (unpaired.all.Size() == 0) database.Execute("DELETE FROM setting WHERE name = 'warPairing'");
    return true;
}
