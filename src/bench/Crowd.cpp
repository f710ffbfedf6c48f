#include "bench/BenchmarkReport.h"
#include "bench/Benchmarks.h"
#include "bench/HeadlessClient.h"
#include "bench/TemporaryFolder.h"
#include "engine/core/ResourceFolder.h"
#include "engine/core/Settings.h"
#include "engine/records/Json.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "game/data/Tables.h"
#include "server/Endpoint.h"
#include "server/Season.h"
#include "server/SeedAccounts.h"
#include "server/Tokens.h"

namespace {

constexpr int playerCount = 50'000, chatCount = 30, messageCount = 10'000;

// A game server with many players who have played this season, and are in guilds. The player
// `chattyPlayerId` has long conversations with some of them.
class CrowdedServer {
public:
    CrowdedServer() {
        server.log.enable = false;
        CreateTestAccounts(server);
        const int seeded = *server.database.QueryValue<int>("SELECT max(id) FROM player");
        // The new players are copies of these 60 accounts, which have played and are not banned.
        constexpr int firstTemplate = 10, templateCount = 60;
        server.database.Execute(
            "INSERT INTO player (id, openId, isListed, name, medal, equipScore, province, season, "
            "seasonScore, guild, record) "
            "WITH RECURSIVE number(n) AS (SELECT ?1 UNION ALL SELECT n + 1 FROM number WHERE n < "
            "?2) SELECT n, 'player' || n, 1, name || n, medal + n % 997, equipScore + n % 997, "
            "n % 50, ?3, n % 997, n / 10, json_set(record, '$.me.profile.user', n, '$.season', ?3, "
            "'$.seasonalRank.battleTotal', 1, '$.guild.guildId', n / 10) "
            "FROM number JOIN player ON id = ?4 + n % ?5",
            seeded + 1, playerCount, GetSeasonAt(server.clock.Now()).id, firstTemplate,
            templateCount);
        // Creates the guilds that these players belong to.
        server.database.Execute(
            "INSERT OR IGNORE INTO guild (id, name, leader, announce, avatar) "
            "SELECT guild, guild, min(id), '', '' FROM player WHERE guild > 0 GROUP BY guild");
        for (int chat = 1; chat <= chatCount; ++chat) AddPrivateChatWith(seeded + chat);
        server.database.Execute("INSERT OR REPLACE INTO setting VALUES ('chatChange', ?)",
                                (messageCount + 1) * chatCount);
        server.Commit();
    }

    // Sends a request of this player and returns the milliseconds until the response.
    template <class Request>
    double MeasureResponseTime(std::int32_t player, const Request& request) {
        std::string& token = tokenByPlayer[player];
        if (token.empty()) token = CreatePlayerToken(server.database, player), server.Commit();
        const std::string form = records::ToForm(request);
        const HttpRequest httpRequest{"POST", Request::path, "", token, form};
        bool isRefused = false;
        const double duration =
            MeasureTime([&] { isRefused = server.HandleRequest(httpRequest).isRefusal; });
        if (isRefused) throw std::runtime_error("the server refused " + std::string(Request::path));
        return duration;
    }

    std::int32_t GetRandomPlayer() { return 100 + RandomBelow(playerCount - 100, random); }
    void SetServerTime(std::int64_t time) { server.clock.offset += time - server.clock.Now(); }

    // Sends requests while the server hands out the prizes of a season or ends the matchups of the
    // guild war. Returns the milliseconds of the slowest response.
    double MeasureSlowestResponseDuringTask() {
        double slowest = 0;
        do slowest = std::max(slowest, MeasureResponseTime(GetRandomPlayer(), RankRequest{}));
        while (server.database.QueryValue<int>("SELECT 1 FROM prize") ||
               server.database.QueryValue<int>("SELECT 1 FROM meeting WHERE NOT isOver AND day < ?",
                                               server.clock.Now() - 12 * 3600));
        return slowest;
    }

private:
    void AddPrivateChatWith(std::int32_t other) {
        const std::string id = GenConversationIDForSingle(chattyPlayerId, other);
        ChatMessage message{.clientMsgID = "1", .sendID = std::to_string(other)};
        message.recvID = std::to_string(chattyPlayerId);
        message.textElem = TextElem{"今晚一起去梦里走走吗？我带上新的宠物。"};
        server.database.Execute(
            "INSERT INTO message (id, conversation, seq, sender, clientId, record) "
            "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ?) "
            "SELECT n * ? + ?, ?, n, ?, n, ? FROM number",
            messageCount, chatCount, other % chatCount, id, other, records::ToJson(message));
        server.database.Execute(
            "INSERT INTO reader (player, conversation, source, isGroup, clearedSeq, latest, "
            "change) VALUES (?, ?, ?, 0, 0, ?, ?)",
            chattyPlayerId, id, other, messageCount * chatCount + other % chatCount,
            messageCount * chatCount + other % chatCount);
    }

    const TemporaryFolder folder;
    const Tables tables{ResourceFolder()};
    const Settings settings;
    RandomSource random{1};
    std::map<std::int32_t, std::string> tokenByPlayer;

public:
    static constexpr std::int32_t chattyPlayerId = 2;
    GameServer server{{.folder = folder.path, .port = 0}, tables, settings};
};

}  // namespace

void BenchCrowdedGameServer(BenchmarkReport& report) {
    CrowdedServer crowd;
    // This request makes the server create its first leaderboard before the measurement starts.
    crowd.MeasureResponseTime(CrowdedServer::chattyPlayerId, RankRequest{});
    const double before = HeadlessClient::GetUsedMemoryMegabytes();
    double leaderboardTime = 0, newsTime = 0, slowest = 0;
    constexpr int pages = 25;
    for (int page = 0; page < pages; ++page) {
        leaderboardTime += crowd.MeasureResponseTime(crowd.GetRandomPlayer(), RankRequest{page});
        leaderboardTime +=
            crowd.MeasureResponseTime(crowd.GetRandomPlayer(), RankEquipRequest{page, page});
        newsTime += crowd.MeasureResponseTime(CrowdedServer::chattyPlayerId,
                                              ChatNewsRequest{page * messageCount});
    }
    report.ExpectAtMost("a page of a leaderboard with 50,000 players", leaderboardTime / pages / 2,
                        10, "ms");
    report.ExpectAtMost("100 new messages from 30 chats of 10,000 messages", newsTime / pages, 10,
                        "ms");

    for (int i = 0; i < 5'000; ++i) {
        crowd.server.clock.offset += 1;
        slowest =
            std::max(slowest, crowd.MeasureResponseTime(crowd.GetRandomPlayer(), InfoMeRequest{}));
    }
    report.ExpectAtMost("slowest response to 5,000 of 50,000 players", slowest, 100, "ms");
    report.ExpectAtMost("the server's memory for 50,000 players",
                        HeadlessClient::GetUsedMemoryMegabytes() - before, 100, "MB");

    // The server ends unfinished matchups of the guild war after midnight, and the seasons at six
    // in the morning. Measure the response times in both cases.
    const GuildPkSeasonInfoGetRequest warRequest;
    crowd.MeasureResponseTime(crowd.GetRandomPlayer(), warRequest);
    const std::int64_t seasonStart = GetSeasonAt(crowd.server.clock.Now()).end + 1;
    crowd.SetServerTime(seasonStart - 6 * 3600);
    slowest = crowd.MeasureSlowestResponseDuringTask();
    crowd.SetServerTime(seasonStart);
    slowest = std::max({slowest, crowd.MeasureSlowestResponseDuringTask(),
                        crowd.MeasureResponseTime(crowd.GetRandomPlayer(), warRequest),
                        crowd.MeasureSlowestResponseDuringTask()});
    report.ExpectAtMost("slowest response in the night when a season ends", slowest, 100, "ms");
}
