#include "server/ReplyCache.h"

#include "game/account/requests/AccountRequests.h"
#include "server/EndpointLists.h"

static constexpr std::size_t codeAt = std::string_view(R"({"code":)").size();

// Saves the number of a request and its reply. Also deletes up to two expired ones. Deleting them
// all at once could delay a request by thousands of deletions.
static void SaveRequest(GameServer& server, RequestKey deed, bool isDone,
                        std::string_view answer = "") {
    constexpr int hour = 3600;
    const std::int64_t now = server.clock.Now();
    server.database.Execute(
        "DELETE FROM deed WHERE (player, number) IN "
        "(SELECT player, number FROM deed WHERE time < ? ORDER BY time LIMIT 2)",
        now - hour);
    server.database.Execute(
        "INSERT OR IGNORE INTO deed (player, number, isDone, time, answer) VALUES (?, ?, ?, ?, ?)",
        deed.player, deed.number, isDone, now, answer);
}

std::optional<SerializedReply> FindCachedReply(GameServer& server, RequestKey deed) {
    if (deed.number <= 0) return {};
    const auto answer = server.database.QueryValue<std::string>(
        "SELECT answer FROM deed WHERE player = ? AND number = ?", deed.player, deed.number);
    if (!answer) return {};
    SerializedReply again = alreadyDone;
    if (!answer->empty())
        again.text = std::string(*answer).replace(codeAt, 3, std::to_string(alreadyDoneCode));
    return again;
}

void CacheReply(GameServer& server, RequestKey deed, std::string_view answer) {
    if (deed.number > 0) SaveRequest(server, deed, true, answer);
}

// Cancels a request for whose reply the client no longer waits: if it arrives later, it is not
// executed, because its number is already in use. Fails if the request was executed before.
static Reply<> CancelMutation(GameServer& server, const PlayerRecord& me,
                              const CancelMutationRequest& ask) {
    SaveRequest(server, {me.Id(), ask.number}, false);
    const auto isDone = server.database.QueryValue<bool>(
        "SELECT isDone FROM deed WHERE player = ? AND number = ?", me.Id(), ask.number);
    if (*isDone) return alreadyDone;
    return Ok{};
}

static constexpr Endpoint endpoints[] = {background(route<CancelMutation>)};

std::span<const Endpoint> DeedEndpoints() { return endpoints; }
