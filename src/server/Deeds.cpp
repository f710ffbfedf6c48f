#include "server/Deeds.h"

#include "game/account/requests/AccountRequests.h"
#include "server/Areas.h"

static constexpr std::size_t codeAt = std::string_view(R"({"code":)").size();

// False when that was done before, or given up. Each takes the place of two old ones, so that
// nobody has to wait until thousands are forgotten.
static bool Note(GameServer& server, Deed deed, bool isDone) {
    constexpr int hour = 3600;
    const std::int64_t now = server.clock.Now();
    server.file.Do(
        "DELETE FROM deed WHERE (player, number) IN "
        "(SELECT player, number FROM deed WHERE time < ? ORDER BY time LIMIT 2)",
        now - hour);
    return server.file.Do(
               "INSERT OR IGNORE INTO deed (player, number, isDone, time) VALUES (?, ?, ?, ?)",
               deed.player, deed.number, isDone, now) > 0;
}

ReplyText DoOnce(GameServer& server, Deed deed, const std::function<ReplyText()>& run) {
    const auto& [player, number] = deed;
    if (Note(server, deed, true)) {
        ReplyText reply = run();
        if (!reply.isRefusal)
            server.file.Do("UPDATE deed SET answer = ? WHERE player = ? AND number = ?", reply.text,
                           player, number);
        return reply;
    }
    ReplyText again = wasDoneBefore;
    const auto answer = server.file.Find<std::string>(
        "SELECT answer FROM deed WHERE player = ? AND number = ? AND answer != ''", player, number);
    if (answer) again.text = std::string(*answer).replace(codeAt, 3, std::to_string(doneBefore));
    return again;
}

// What is still on its way then finds its number taken.
static Reply<> EndDeed(GameServer& server, const PlayerRecord& me, const EndDeedRequest& ask) {
    Note(server, {me.Id(), ask.number}, false);
    const auto isDone = server.file.Find<bool>(
        "SELECT isDone FROM deed WHERE player = ? AND number = ?", me.Id(), ask.number);
    if (*isDone) return wasDoneBefore;
    return Done{};
}

static constexpr Endpoint endpoints[] = {byPhone(on<EndDeed>)};

std::span<const Endpoint> DeedEndpoints() { return endpoints; }
