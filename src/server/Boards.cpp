#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "server/Areas.h"
#include "server/Likes.h"

static constexpr int rankRows = 20, searchRows = 10, lastSearchPage = 50;

// The column by which players are ranked, as each board has its own commands. Of equals the one who
// came first to the game leads, in the list as in the player's own place.
struct Board {
    std::string_view rows, rowsOfProvince, better, betterInProvince;
    std::int32_t StructProfile::*value;
};

static constexpr Board byMedal{
    "SELECT id FROM player WHERE isListed ORDER BY medal DESC, id LIMIT ? OFFSET ?",
    "SELECT id FROM player WHERE isListed AND province = ? ORDER BY medal DESC, id LIMIT ? OFFSET "
    "?",
    "SELECT count(*) FROM player WHERE isListed AND (medal > ?1 OR medal = ?1 AND id < ?2)",
    "SELECT count(*) FROM player WHERE isListed AND (medal > ?1 OR medal = ?1 AND id < ?2) AND "
    "province = ?3",
    &StructProfile::medal};
static constexpr Board byEquipScore{
    "SELECT id FROM player WHERE isListed ORDER BY equipScore DESC, id LIMIT ? OFFSET ?",
    "SELECT id FROM player WHERE isListed AND province = ? "
    "ORDER BY equipScore DESC, id LIMIT ? OFFSET ?",
    "SELECT count(*) FROM player WHERE isListed AND (equipScore > ?1 OR equipScore = ?1 AND id < "
    "?2)",
    "SELECT count(*) FROM player WHERE isListed AND (equipScore > ?1 OR equipScore = ?1 AND id < "
    "?2) AND province = ?3",
    &StructProfile::score};

static int PlaceOf(SaveFile& file, const PlayerRecord& me, const Board& board,
                   std::optional<std::int32_t> province) {
    const StructProfile& profile = me.me.profile;
    const std::int32_t value = profile.*board.value;
    if (!me.IsListed() || (province && profile.city / 100 != province)) return 0;
    return 1 + (province ? *file.Find<int>(board.betterInProvince, value, me.Id(), *province)
                         : *file.Find<int>(board.better, value, me.Id()));
}

static Reply<pantheonsData> PageOf(GameServer& server, const PlayerRecord& me, const Board& board,
                                   int page, std::optional<std::int32_t> province) {
    SaveFile& file = server.file;
    if (page < 0) return Refusal{"NoValidPage"};
    const std::int64_t offset = std::int64_t(page) * rankRows;
    const auto players =
        province ? server.players.Select(board.rowsOfProvince, *province, rankRows, offset)
                 : server.players.Select(board.rows, rankRows, offset);
    pantheonsData answer;
    for (const PlayerRecord* player : players) {
        const StructMe& other = player->me;
        const std::int32_t id = player->Id();
        const RelationshipType relation = RelationshipOf(file, me.Id(), id);
        const bool isLiked =
            relation == RelationshipType::MELIKE || relation == RelationshipType::FRIEND;
        answer.pantheon.push_back({.user = id,
                                   .name = other.profile.name,
                                   .me = other.profile.me,
                                   .medal = other.profile.medal,
                                   .liked = isLiked,
                                   .image = other.profile.image1,
                                   .card = other.dream.card,
                                   .score = other.profile.*board.value});
    }
    answer.me = PlaceOf(file, me, board, province);
    answer.totalUsers =
        province ? *file.Find<int>("SELECT count(*) FROM player WHERE isListed AND province = ?",
                                   *province)
                 : *file.Find<int>("SELECT count(*) FROM player WHERE isListed");
    return answer;
}

static Reply<pantheonsData> Rank(GameServer& server, const PlayerRecord& me,
                                 const RankRequest& ask) {
    return PageOf(server, me, byMedal, ask.page, ask.city);
}

static Reply<pantheonsData> RankEquip(GameServer& server, const PlayerRecord& me,
                                      const RankEquipRequest& ask) {
    return PageOf(server, me, byEquipScore, ask.page, ask.city);
}

// By the whole nickname, or the id that players read: the real one and 10,000 more.
static Reply<Users> SearchUser(GameServer& server, const PlayerRecord&,
                               const SearchUserRequest& ask) {
    if (ask.page < 0 || ask.page > lastSearchPage) return Refusal{"PageExceedTheLimit"};
    const std::int64_t number = NumberOf(ask.keyword);
    Users found;
    for (const PlayerRecord* player :
         server.players.Select("SELECT id FROM player WHERE isListed AND (name = ? OR id = ?) "
                               "ORDER BY id LIMIT ? OFFSET ?",
                               ask.keyword, number - 10'000, searchRows, ask.page * searchRows)) {
        const StructProfile& profile = player->me.profile;
        found.users.push_back({player->Id(), profile.name, profile.image1, player->me.dream.card});
    }
    return found;
}

static constexpr Endpoint endpoints[] = {on<Rank>, on<RankEquip>, on<SearchUser>};

std::span<const Endpoint> BoardEndpoints() { return endpoints; }
