#include "server/Leaving.h"

#include "server/Chat.h"
#include "server/Guilds.h"

static constexpr std::int64_t secondsToReturn = 60 * 24 * 3600;

void Leave(GameServer& server, PlayerRecord& player) {
    const std::int32_t id = player.Id();
    LeaveGuild(server, player);
    player.isLeaving = true;
    server.file.Do("DELETE FROM token WHERE player = ?", id);
    server.file.Do("DELETE FROM invite WHERE ? IN (player1, player2)", id);
    server.file.Do("DELETE FROM guildApply WHERE player = ?", id);
    server.file.Do("INSERT OR REPLACE INTO leaving (player, until) VALUES (?, ?)", id,
                   server.clock.Now() + secondsToReturn);
}

void Return(GameServer& server, std::int32_t player) {
    if (server.file.Do("DELETE FROM leaving WHERE player = ?", player) == 0) return;
    if (PlayerRecord* record = server.players.Change(player)) record->isLeaving = false;
}

void EndLeftAccounts(GameServer& server) {
    for (const auto& [id] : server.file.Rows<std::int32_t>(
             "SELECT player FROM leaving WHERE until <= ?", server.clock.Now())) {
        server.file.Do("DELETE FROM leaving WHERE player = ?", id);
        server.file.Do("DELETE FROM likes WHERE ? IN (fromPlayer, toPlayer)", id);
        server.file.Do("DELETE FROM photo WHERE player = ?", id);
        ForgetChats(server, id);
        server.players.Remove(id);
    }
}
