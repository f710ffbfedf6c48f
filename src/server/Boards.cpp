#include "server/Boards.h"

#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "game/data/GameDay.h"
#include "game/profile/Entries.h"
#include "server/Areas.h"
#include "server/Likes.h"

static constexpr int lastSearchPage = 50;

// Each board has its own commands. Of equals the one who came first to the game leads, in the list
// as in the player's own place.
struct Board {
    std::string_view rows, rowsOfProvince, mine, better, betterInProvince;
    std::int32_t pantheonData::*value;
};

static constexpr Board byMedal{
    "SELECT id, medal FROM standing ORDER BY medal DESC, id LIMIT ? OFFSET ?",
    "SELECT id, medal FROM standing WHERE province = ? ORDER BY medal DESC, id LIMIT ? OFFSET ?",
    "SELECT medal FROM standing WHERE id = ?",
    "SELECT count(*) FROM standing WHERE (medal > ?1 OR medal = ?1 AND id < ?2)",
    "SELECT count(*) FROM standing WHERE (medal > ?1 OR medal = ?1 AND id < ?2) AND province = ?3",
    &pantheonData::medal};
static constexpr Board byEquipScore{
    "SELECT id, score FROM standing ORDER BY score DESC, id LIMIT ? OFFSET ?",
    "SELECT id, score FROM standing WHERE province = ? ORDER BY score DESC, id LIMIT ? OFFSET ?",
    "SELECT score FROM standing WHERE id = ?",
    "SELECT count(*) FROM standing WHERE (score > ?1 OR score = ?1 AND id < ?2)",
    "SELECT count(*) FROM standing WHERE (score > ?1 OR score = ?1 AND id < ?2) AND province = ?3",
    &pantheonData::score};

static void Settle(GameServer& server) {
    server.file.Do("UPDATE player SET settledMedal = medal, settledScore = equipScore");
    server.file.Do("INSERT OR REPLACE INTO setting VALUES ('boards', ?)",
                   TimeStampToStartOfDay(server.clock.Now()));
}

static std::optional<std::int64_t> SettledAt(SaveFile& file) {
    return file.Find<std::int64_t>("SELECT value FROM setting WHERE name = 'boards'");
}

void SettleBoards(GameServer& server) {
    const auto last = SettledAt(server.file);
    if (last && *last != TimeStampToStartOfDay(server.clock.Now())) Settle(server);
}

static void ShowOwnPlace(SaveFile& file, const PlayerRecord& me, const Board& board,
                         std::optional<std::int32_t> province, pantheonsData& answer) {
    const auto value = file.Find<std::int32_t>(board.mine, me.Id());
    if (!value || (province && me.me.profile.city / 100 != province)) return;
    answer.myValue = *value;
    answer.me = 1 + (province ? *file.Find<int>(board.betterInProvince, *value, me.Id(), *province)
                              : *file.Find<int>(board.better, *value, me.Id()));
}

// Order and places are the morning's, names, pictures and hearts those of now.
static Reply<pantheonsData> PageOf(GameServer& server, const PlayerRecord& me, const Board& board,
                                   int page, std::optional<std::int32_t> province) {
    SaveFile& file = server.file;
    if (page < 0) return Refusal{"NoValidPage"};
    if (!SettledAt(file)) Settle(server);  // the game's first
    const std::int64_t offset = std::int64_t(page) * boardRows;
    using std::int32_t;
    const auto rows =
        province ? file.Rows<int32_t, int32_t>(board.rowsOfProvince, *province, boardRows, offset)
                 : file.Rows<int32_t, int32_t>(board.rows, boardRows, offset);
    pantheonsData answer;
    for (const auto& [id, value] : rows) {
        const PlayerRecord* player = server.players.Find(id);
        if (!player) continue;
        const StructMe& other = player->me;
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
                                   .score = other.profile.score});
        answer.pantheon.back().*board.value = value;
    }
    ShowOwnPlace(file, me, board, province, answer);
    answer.totalUsers =
        province ? *file.Find<int>("SELECT count(*) FROM standing WHERE province = ?", *province)
                 : *file.Find<int>("SELECT count(*) FROM standing");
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

// By the whole nickname, or the id that players read.
static Reply<Users> SearchUser(GameServer& server, const PlayerRecord&,
                               const SearchUserRequest& ask) {
    if (ask.page < 0 || ask.page > lastSearchPage) return Refusal{"PageExceedTheLimit"};
    const std::int64_t number = NumberOf(ask.keyword);
    Users found;
    for (const PlayerRecord* player :
         server.players.Select("SELECT id FROM player WHERE isListed AND (name = ? OR id = ?) "
                               "ORDER BY id LIMIT ? OFFSET ?",
                               ask.keyword, number - idOffset, pageRows, ask.page * pageRows)) {
        const StructProfile& profile = player->me.profile;
        found.users.push_back({player->Id(), profile.name, profile.image1, player->me.dream.card});
    }
    return found;
}

static constexpr Endpoint endpoints[] = {on<Rank>, on<RankEquip>, on<SearchUser>};

std::span<const Endpoint> BoardEndpoints() { return endpoints; }
