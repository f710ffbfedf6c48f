#include "server/Deeds.h"

#include "game/account/requests/AccountRequests.h"
#include "server/Areas.h"

static bool Note(GameServer& server, std::int32_t player, std::int64_t number, bool isDone) {
    constexpr int hour = 3600;
    const std::int64_t now = server.clock.Now();
    server.file.Do("DELETE FROM deed WHERE time < ?", now - hour);
    return server.file.Do("INSERT OR IGNORE INTO deed VALUES (?, ?, ?, ?)", player, number, isDone,
                          now) > 0;
}

bool BeginDeed(GameServer& server, std::int32_t player, std::int64_t number) {
    return Note(server, player, number, true);
}

// What is still on its way then finds its number taken.
static Reply<> EndDeed(GameServer& server, const PlayerRecord& me, const EndDeedRequest& ask) {
    Note(server, me.Id(), ask.number, false);
    const auto isDone = server.file.Find<bool>(
        "SELECT isDone FROM deed WHERE player = ? AND number = ?", me.Id(), ask.number);
    if (*isDone) return wasDoneBefore;
    return Done{};
}

static constexpr Endpoint endpoints[] = {on<EndDeed>};

std::span<const Endpoint> DeedEndpoints() { return endpoints; }
