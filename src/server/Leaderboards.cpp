#include "server/Leaderboards.h"

#include "engine/core/Unicode.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "game/data/GameDay.h"
#include "game/profile/ParsedPlayerId.h"
#include "server/EndpointLists.h"
#include "server/Likes.h"

static constexpr int lastSearchPage = 50;

static std::optional<std::int64_t> SettledAt(Database& file) {
    return file.QueryValue<std::int64_t>("SELECT value FROM setting WHERE name = 'boards'");
}

// Saves the leaderboards in a table of their own. It is small, while the table of players has long
// rows, which are slow to read.
static void WriteBoards(GameServer& server) {
    server.database.Execute("DELETE FROM standing");
    server.database.Execute(
        "INSERT INTO standing SELECT id, medal, equipScore FROM player WHERE isListed");
    server.database.Execute("INSERT OR REPLACE INTO setting VALUES ('boards', ?)",
                            TimeStampToStartOfDay(server.clock.Now()));
}

void Leaderboards::RebuildDaily() {
    const auto last = SettledAt(server.database);
    if (last && *last != TimeStampToStartOfDay(server.clock.Now())) WriteBoards(server);
}

void Leaderboards::Load() {
    if (!SettledAt(server.database)) {  // only before the very first leaderboards are created
        WriteBoards(server);
        server.Commit();  // saves the leaderboards before they are shown
    }
    const std::int64_t latest = *SettledAt(server.database);
    if (morning == latest) return;
    byMedal.clear();
    byScore.clear();
    for (const auto& [id, province, medal, score] :
         server.database.Query<std::int32_t, std::int32_t, std::int32_t, std::int32_t>(
             "SELECT id, province, standing.medal, standing.score "
             "FROM player CROSS JOIN standing USING (id) WHERE isListed")) {
        byMedal.push_back({id, province, medal});
        byScore.push_back({id, province, score});
    }
    for (Leaderboard* board : {&byMedal, &byScore})
        std::ranges::sort(*board, [](const Standing& a, const Standing& b) {
            return a.value > b.value || (a.value == b.value && a.player < b.player);
        });
    morning = latest;
}

void Leaderboards::UpdatePlayer(std::int32_t id) {
    const PlayerRecord* player = server.players.Find(id);
    for (Leaderboard* board : {&byMedal, &byScore}) {
        const auto standing = std::ranges::find(*board, id, &Standing::player);
        if (standing == board->end()) continue;
        standing->isListed = player && player->IsListed();
        if (player) standing->province = player->Province();
    }
}

// Adds a row to a page of a leaderboard. The value is the one from this morning, but the name,
// photo and relationship are current.
static void AddRow(GameServer& server, const PlayerRecord& me, std::int32_t id,
                   std::int32_t pantheonData::*field, std::int32_t value, pantheonsData& answer) {
    const PlayerRecord* player = server.players.Find(id);
    if (!player) return;
    const StructMe& other = player->me;
    const RelationshipType relation = RelationshipOf(server.database, me.Id(), id);
    const bool isLiked =
        relation == RelationshipType::MELIKE || relation == RelationshipType::FRIEND;
    answer.pantheon.push_back({.user = id,
                               .name = other.profile.name,
                               .me = other.profile.me,
                               .medal = other.profile.medal,
                               .liked = isLiked,
                               .image = other.profile.image1,
                               .card = other.dream.card,
                               .score = other.profile.score});
    answer.pantheon.back().*field = value;
}

// Returns one page of a leaderboard. Players with equal values share a rank, except on the level
// leaderboard.
static Reply<pantheonsData> PageOf(GameServer& server, const PlayerRecord& me,
                                   const Leaderboards::Leaderboard& board, int page,
                                   std::optional<std::int32_t> province,
                                   std::int32_t pantheonData::*field) {
    if (page < 0) return Refusal{"NoValidPage"};
    const std::int64_t first = std::int64_t(page) * leaderboardPageSize;
    pantheonsData answer;
    std::int32_t place = 0, last = 0;
    for (const auto& [id, city, value, isListed] : board) {
        if (!isListed || (province && city != province)) continue;
        const std::int32_t before = answer.totalUsers++;
        const bool isEqual = std::exchange(last, value) == value && before > 0;
        if (!isEqual || field == &pantheonData::medal) place = answer.totalUsers;
        if (id == me.Id()) answer.me = place, answer.myValue = value;
        if (before >= first && before < first + std::int64_t(leaderboardPageSize))
            AddRow(server, me, id, field, value, answer);
    }
    return answer;
}

static Reply<pantheonsData> Rank(GameServer& server, const PlayerRecord& me,
                                 const RankRequest& ask) {
    return PageOf(server, me, server.boards.ByMedal(), ask.page, ask.city, &pantheonData::medal);
}

static Reply<pantheonsData> RankEquip(GameServer& server, const PlayerRecord& me,
                                      const RankEquipRequest& ask) {
    return PageOf(server, me, server.boards.ByScore(), ask.page, ask.city, &pantheonData::score);
}

// Searches for players by their exact nickname, or by the ID that the game shows.
static Reply<Users> SearchUser(GameServer& server, const PlayerRecord&,
                               const SearchUserRequest& ask) {
    if (ask.page < 0 || ask.page > lastSearchPage) return Refusal{"PageExceedTheLimit"};
    const std::int64_t number = ParseId(ask.keyword);
    Users found;
    for (const PlayerRecord* player : server.players.Select(
             "SELECT id FROM player WHERE isListed AND (name IN (?, ?) OR id = ?) "
             "ORDER BY id LIMIT ? OFFSET ?",
             ask.keyword, NormalizeName(ask.keyword), number - displayedIdOffset, listPageSize,
             ask.page * listPageSize)) {
        const StructProfile& profile = player->me.profile;
        found.users.push_back({player->Id(), profile.name, profile.image1, player->me.dream.card});
    }
    return found;
}

static constexpr Endpoint endpoints[] = {route<Rank>, route<RankEquip>, route<SearchUser>};

std::span<const Endpoint> BoardEndpoints() { return endpoints; }
