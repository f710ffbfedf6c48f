#include <charconv>

#include "game/account/requests/InviteRequests.h"
#include "server/Areas.h"
#include "server/Users.h"

static constexpr int secondsToAccept = 600;

struct Invite {
    std::int32_t id = 0, player1 = 0, player2 = 0, version = 0;
    std::int64_t time = 0;
};

static std::optional<Invite> FindInvite(GameServer& server, const std::string& text) {
    std::int32_t id = 0;
    std::from_chars(text.data(), text.data() + text.size(), id);
    const auto rows =
        server.file.Rows<std::int32_t, std::int32_t, std::int32_t, std::int32_t, std::int64_t>(
            "SELECT id, player1, player2, version, time FROM invite WHERE id = ?", id);
    if (rows.empty()) return {};
    const auto& [found, player1, player2, version, time] = rows.front();
    return Invite{found, player1, player2, version, time};
}

// A player is in one team at a time. Who stays behind hears of it.
static void LeaveTeam(GameServer& server, std::int32_t player) {
    for (const auto& [id, player1, player2] :
         server.file.Rows<std::int32_t, std::int32_t, std::int32_t>(
             "SELECT id, player1, player2 FROM invite WHERE player1 = ?1 OR player2 = ?1", player))
        server.notices.Tell(player == player1 ? player2 : player1,
                            {.key = NoticeKey::inviteQuit, .data = std::to_string(id)});
    server.file.Do("DELETE FROM invite WHERE player1 = ?1 OR player2 = ?1", player);
}

static Reply<> InviteClear(GameServer& server, const PlayerRecord& me, const InviteClearRequest&) {
    LeaveTeam(server, me.Id());
    return Done{};
}

static bool IsInTeam(GameServer& server, std::int32_t player) {
    return server.file
        .Find<int>("SELECT 1 FROM invite WHERE (player1 = ?1 OR player2 = ?1) AND player2 > 0",
                   player)
        .has_value();
}

static Reply<InviteCreateModel> InviteCreate(GameServer& server, const PlayerRecord& me,
                                             const InviteCreateRequest& ask) {
    if (IsInTeam(server, me.Id())) return Refusal{"AlreadyInTeam"};
    // Whoever asks several friends has one invitation for all; the first who accepts joins.
    std::int32_t id =
        server.file.Find<std::int32_t>("SELECT id FROM invite WHERE player1 = ?", me.Id())
            .value_or(0);
    if (id > 0) {
        server.file.Do("UPDATE invite SET version = ?, time = ? WHERE id = ?", ask.version,
                       server.clock.Now(), id);
        return InviteCreateModel{id, std::to_string(id)};
    }
    // One that nobody guesses
    do id = static_cast<std::int32_t>(server.chance() >> 1 | 1);
    while (!server.file.Do(
        "INSERT OR IGNORE INTO invite (id, player1, version, time) VALUES (?, ?, ?, ?)", id,
        me.Id(), ask.version, server.clock.Now()));
    return InviteCreateModel{id, std::to_string(id)};
}

static Reply<InviteAcceptModel> Partner(GameServer& server, std::int32_t id, const Invite& invite) {
    const PlayerRecord* player = server.players.Find(id);
    if (!player) return Refusal{"InviteExpired"};
    const StructUserRaw partner = Describe(server, *player, ItemSchemeType::Equip);
    return InviteAcceptModel{partner.profile, partner.item, invite.id, partner.card};
}

static Reply<InviteAcceptModel> InviteAccept(GameServer& server, const PlayerRecord& me,
                                             const InviteAcceptRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    const bool isTheirs = invite && ask.toUserId == std::to_string(invite->player1);
    if (isTheirs && invite->player2 == me.Id())
        return Partner(server, invite->player1, *invite);  // once more
    // Perhaps with the same friend: their yes to this player's own invitation came first.
    if (IsInTeam(server, me.Id())) return Refusal{"AlreadyInTeam"};
    if (!isTheirs || server.clock.Now() > invite->time + secondsToAccept)
        return Refusal{"InviteExpired"};
    if (invite->player1 == me.Id() || invite->player2 > 0) return Refusal{"NoValidP2"};
    if (ask.version < invite->version) return Refusal{"VersionMeNeedUpdate"};
    if (ask.version > invite->version) return Refusal{"VersionFriendNeedUpdate"};
    if (!server.IsOnline(invite->player1)) return Refusal{"InviterOffline"};
    LeaveTeam(server, me.Id());
    server.file.Do("UPDATE invite SET player2 = ? WHERE id = ?", me.Id(), invite->id);
    server.notices.Tell(invite->player1, {.key = NoticeKey::inviteAccept});
    return Partner(server, invite->player1, *invite);
}

static Reply<InviteAcceptModel> InviteApproved(GameServer& server, const PlayerRecord& me,
                                               const InviteApprovedRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (!invite || invite->player1 != me.Id() || invite->player2 < 1)
        return Refusal{"InviteExpired"};
    return Partner(server, invite->player2, *invite);
}

static bool Holds(const Invite& invite, const PlayerRecord& player, bool isP1) {
    return player.Id() == (isP1 ? invite.player1 : invite.player2);
}

static Reply<> InviteReady(GameServer& server, const PlayerRecord& me,
                           const InviteReadyRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (!invite || !Holds(*invite, me, ask.isP1)) return Refusal{"InviteExpired"};
    server.file.Do(ask.isP1 ? "UPDATE invite SET ready1 = 1 WHERE id = ?"
                            : "UPDATE invite SET ready2 = 1 WHERE id = ?",
                   invite->id);
    const std::int32_t other = ask.isP1 ? invite->player2 : invite->player1;
    if (!server.notices.Hears(other)) return Refusal{"FriendOffline"};
    server.notices.Tell(other, {.key = NoticeKey::inviteReady, .data = std::to_string(invite->id)});
    return Done{};
}

static Reply<> InviteQuit(GameServer& server, const PlayerRecord& me,
                          const InviteQuitRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (!invite || !Holds(*invite, me, ask.isP1)) return Refusal{"InviteExpired"};
    LeaveTeam(server, me.Id());
    return Done{};
}

static constexpr Endpoint endpoints[] = {on<InviteClear>,    on<InviteCreate>, on<InviteAccept>,
                                         on<InviteApproved>, on<InviteReady>,  on<InviteQuit>};

std::span<const Endpoint> InviteEndpoints() { return endpoints; }
