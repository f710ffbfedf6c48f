#include <charconv>

#include "game/account/requests/InviteRequests.h"
#include "server/Areas.h"
#include "server/Likes.h"
#include "server/Users.h"

static constexpr int secondsToAccept = 600;

struct Invite {
    std::int32_t id = 0, player1 = 0, player2 = 0, version = 0;
    std::int64_t time = 0;
    std::int32_t won1 = 0, won2 = 0;
};

static std::optional<Invite> FindInvite(GameServer& server, const std::string& text) {
    std::int32_t id = 0;
    std::from_chars(text.data(), text.data() + text.size(), id);
    const auto rows = server.file.Rows<std::int32_t, std::int32_t, std::int32_t, std::int32_t,
                                       std::int64_t, std::int32_t, std::int32_t>(
        "SELECT id, player1, player2, version, time, won1, won2 FROM invite WHERE id = ?", id);
    if (rows.empty()) return {};
    const auto& [found, player1, player2, version, time, won1, won2] = rows.front();
    return Invite{found, player1, player2, version, time, won1, won2};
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

static InviteAcceptModel Outline(GameServer& server, const PlayerRecord& player,
                                 const Invite& invite) {
    StructUserRaw partner = Describe(server, player, ItemSchemeType::Equip);
    std::erase_if(partner.item,
                  [](const auto& item) { return item.position == unequippedPosition; });
    return {partner.profile, partner.item, invite.id, partner.card};
}

static Reply<InviteAcceptModel> Partner(GameServer& server, std::int32_t id, const Invite& invite) {
    const PlayerRecord* player = server.players.Find(id);
    if (!player) return Refusal{"InviteExpired"};
    return Outline(server, *player, invite);
}

static bool IsFrom(const std::optional<Invite>& invite, const std::string& player) {
    return invite && player == std::to_string(invite->player1);
}

static std::optional<Refusal> WhyNot(GameServer& server, const PlayerRecord& me,
                                     const std::optional<Invite>& invite, const auto& ask) {
    // Perhaps with the same friend: their yes to this player's own invitation came first.
    if (IsInTeam(server, me.Id())) return Refusal{"AlreadyInTeam"};
    if (!IsFrom(invite, ask.toUserId) || server.clock.Now() > invite->time + secondsToAccept)
        return Refusal{"InviteExpired"};
    if (invite->player1 == me.Id() || invite->player2 > 0) return Refusal{"NoValidP2"};
    if (ask.version < invite->version) return Refusal{"VersionMeNeedUpdate"};
    if (ask.version > invite->version) return Refusal{"VersionFriendNeedUpdate"};
    if (!server.IsOnline(invite->player1)) return Refusal{"InviterOffline"};
    return {};
}

static Reply<> InviteHolds(GameServer& server, const PlayerRecord& me,
                           const InviteHoldsRequest& ask) {
    if (const auto refusal = WhyNot(server, me, FindInvite(server, ask.idInvite), ask))
        return *refusal;
    return Done{};
}

static Reply<InviteAcceptModel> InviteAccept(GameServer& server, const PlayerRecord& me,
                                             const InviteAcceptRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (IsFrom(invite, ask.toUserId) && invite->player2 == me.Id())
        return Partner(server, invite->player1, *invite);  // once more
    if (const auto refusal = WhyNot(server, me, invite, ask)) return *refusal;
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

static Reply<TeamModel> InviteReady(GameServer& server, const PlayerRecord& me,
                                    const InviteReadyRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (!invite || !Holds(*invite, me, ask.isP1)) return Refusal{"InviteExpired"};
    const std::int32_t other = ask.isP1 ? invite->player2 : invite->player1;
    const PlayerRecord* partner = server.players.Find(other);
    if (!partner) return Refusal{"InviteExpired"};
    server.notices.Tell(other, {.key = NoticeKey::inviteReady, .data = std::to_string(invite->id)});
    const auto [mine, theirs] =
        ask.isP1 ? std::pair(invite->won1, invite->won2) : std::pair(invite->won2, invite->won1);
    return TeamModel{Outline(server, *partner, *invite), server.notices.Hears(other), mine, theirs};
}

static Reply<> InviteBusy(GameServer& server, const PlayerRecord& me,
                          const InviteBusyRequest& ask) {
    if (RelationshipOf(server.file, me.Id(), ask.toUserId) != RelationshipType::FRIEND)
        return Refusal{"NoFriend"};
    if (!server.file.Find<int>("SELECT 1 FROM invite WHERE player1 = ? AND player2 = 0",
                               ask.toUserId))
        return Refusal{"InviteExpired"};
    server.notices.Tell(ask.toUserId, {.key = NoticeKey::inviteBusy, .fromUserId = me.Id()});
    return Done{};
}

static Reply<> InviteQuit(GameServer& server, const PlayerRecord& me,
                          const InviteQuitRequest& ask) {
    const auto invite = FindInvite(server, ask.idInvite);
    if (!invite || !Holds(*invite, me, ask.isP1)) return Refusal{"InviteExpired"};
    LeaveTeam(server, me.Id());
    return Done{};
}

static constexpr Endpoint endpoints[] = {
    on<InviteClear>,    on<InviteCreate>,         on<InviteHolds>,         on<InviteAccept>,
    on<InviteApproved>, byPhone(on<InviteReady>), byPhone(on<InviteBusy>), on<InviteQuit>};

std::span<const Endpoint> InviteEndpoints() { return endpoints; }
