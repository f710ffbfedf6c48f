// Small endpoints that belong to none of the other files.
#include "game/data/AddClamped.h"
#include "game/data/GameDay.h"
#include "game/profile/ProfileChanges.h"
#include "server/Chat.h"
#include "server/EndpointLists.h"
#include "server/Guilds.h"
#include "server/Likes.h"

// Returns whether the player has already reported this today. Clients repeat the request until they
// get a response.
static bool IsReported(GameServer& server, std::int32_t from, const ReportRequest& ask) {
    return server.database
        .QueryValue<int>(
            "SELECT 1 FROM report WHERE fromPlayer = ? AND time >= ? AND aboutPlayer = ? AND "
            "type = ? AND content = ?",
            from, TimeStampToStartOfDay(server.clock.Now()), ask.userIdReport, ask.type,
            ask.content)
        .has_value();
}

static Reply<> Report(GameServer& server, PlayerRecord& me, const ReportRequest& ask) {
    constexpr int mostADay = 20;
    if (!server.players.Find(ask.userIdReport)) return Refusal{"NoUserExisted"};
    if (ask.content.size() > ask.maxContentBytes) return Refusal{"NoValidContent"};
    if (IsReported(server, me.Id(), ask)) return Ok{};
    if (++me.day.reports > mostADay) return Refusal{"ExceedTheLimit"};
    server.database.Execute(
        "INSERT INTO report (fromPlayer, aboutPlayer, type, content, time) "
        "VALUES (?, ?, ?, ?, ?)",
        me.Id(), ask.userIdReport, ask.type, ask.content, server.clock.Now());
    return Ok{};
}

// Sends an alert to a friend who has the game open but may be using another app. Phones on which
// the game is closed get none, as there is no push service.
static Reply<> Push(GameServer& server, const PlayerRecord& me, const PushRequest& ask) {
    if (me.isMuted) return Refusal{"IsInBanProfileList"};
    if (RelationshipOf(server.database, me.Id(), ask.toUserId) != RelationshipType::FRIEND)
        return Refusal{"NoFriend"};
    server.notices.QueuePush(ask.toUserId, me.Id());
    return Ok{};
}

static Reply<> PushToGuild(GameServer& server, const PlayerRecord& me,
                           const PushToGuildRequest& ask) {
    if (me.guild.guildId < 1 || me.guild.guildId != ask.guildId)
        return Refusal{"UserNotInThisGuild"};
    if (me.isMuted) return Refusal{"IsInBanProfileList"};
    for (const std::int32_t member : MembersOf(server, ask.guildId))
        if (member != me.Id() && !server.players.Find(member)->isGuildMuted)
            server.notices.QueuePush(member, me.Id());
    return Ok{};
}

static Reply<> LogServer(GameServer& server, PlayerRecord& me, const LogServerRequest& ask) {
    constexpr std::size_t longest = 2000;
    constexpr int mostADay = 200;
    if (++me.day.logLines > mostADay) return Refusal{"ExceedTheLimit"};
    std::string line = ask.content.substr(0, longest);
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' '; }, ' ');
    server.log.LogWarning("player " + std::to_string(me.Id()) + ": " + line);
    return Ok{};
}

static Reply<> CheckMessage(GameServer& server, const PlayerRecord& me,
                            const CheckMessageRequest& ask) {
    const std::string_view why =
        FindSendError(server, me, ask.toUserId.value_or(0), ask.groupId.value_or(""), ask.content);
    if (!why.empty()) return Refusal{why};
    return Ok{};
}

// A new player enters who has invited them to the game, and both get moon dust.
static Reply<> DiffuseInput(GameServer& server, PlayerRecord& me, const DiffuseInputRequest& ask) {
    constexpr int mostBrought = 50;
    if (ask.fromUserId < 1) return Refusal{"NoValidFromUserId"};
    if (ask.fromUserId == me.Id()) return Refusal{"CannotDiffuseSelf"};
    if (me.diffusedBy > 0) return Refusal{"DiffuseTwice"};
    PlayerRecord* host = server.players.FindForUpdate(ask.fromUserId);
    if (!host) return Refusal{"NoUserExisted"};
    if (host->diffusedBy == me.Id()) return Refusal{"NoValidEachOther"};
    if (host->playersBrought >= mostBrought) return Refusal{"AlreadyMax"};
    me.diffusedBy = host->Id();
    ++host->playersBrought;
    AddClamped(host->me.profile.moon, moonForInvitation);
    server.notices.QueueNotice(host->Id(), {.key = NoticeKey::inviteMoonAdd});
    return Ok{};
}

static Reply<> DiffuseHistory(GameServer&, const PlayerRecord& me, const DiffuseHistoryRequest&) {
    if (me.diffusedBy > 0) return Refusal{"HasBeenDiffused"};
    return Ok{};
}

// Gives the player moon dust for each snowball fight that they have won and not been rewarded for
// yet, even on earlier days.
static Reply<BasicClass> SetActivity(GameServer&, PlayerRecord& me, const SetActivityRequest&) {
    constexpr int reward = 2, winsADay = 5;
    int moon = 0;
    for (; me.unpaidDuels > 0; --me.unpaidDuels)
        if (me.day.snowballWins++ < winsADay) moon += reward;
    return BasicClass{std::to_string(moon)};
}

static Reply<BasicClass> Link(const GameServer& server, std::string_view setting) {
    if (!server.settings.Has(setting)) return Refusal{"NoLink"};
    return BasicClass{server.settings.Text(setting)};
}

static Reply<BasicClass> Download(GameServer& server, const PlayerRecord&, const DownloadRequest&) {
    return Link(server, "DownloadLink");
}

static Reply<BasicClass> QQGroupURL(GameServer& server, const PlayerRecord&,
                                    const QQGroupURLRequest&) {
    return Link(server, "GroupLink");
}

static Reply<BasicClass> QQGroupNumber(GameServer& server, const PlayerRecord&,
                                       const QQGroupNumberRequest&) {
    return Link(server, "GroupNumber");
}

static Reply<BasicClass> DouyinGroup(GameServer& server, const PlayerRecord&,
                                     const DouyinGroupRequest&) {
    return Link(server, "DouyinGroup");
}

// Clients can report which advertisement has brought a player to the game. The server ignores it.
static Reply<> DouyinActive(GameServer&, const PlayerRecord&, const DouyinActiveRequest&) {
    return Ok{};
}

static Reply<> ReferenceActive(GameServer&, const PlayerRecord&, const ReferenceActiveRequest&) {
    return Ok{};
}

static Reply<ClockData> MoveClock(GameServer& server, const MoveClockRequest& ask) {
    constexpr std::int64_t longest = 10 * 366 * secondsADay;
    if (ask.seconds < 0 || ask.seconds > longest) return Refusal{"NoValidSeconds"};
    server.MoveClock(ask.seconds);
    return ClockData{server.clock.Now()};
}

static Reply<> MutePlayer(GameServer& server, const MutePlayerRequest& ask) {
    PlayerRecord* player = server.players.FindForUpdate(ask.userId);
    if (!player) return Refusal{"NoUserExisted"};
    player->isMuted = ask.isMuted;
    return Ok{};
}

static constexpr Endpoint endpoints[] = {
    route<Report>,
    background(route<Push>),
    background(route<PushToGuild>),
    background(route<LogServer>),
    route<CheckMessage>,
    mutation<DiffuseInput>,
    route<DiffuseHistory>,
    mutation<SetActivity>,
    route<Download>,
    route<QQGroupURL>,
    route<QQGroupNumber>,
    route<DouyinGroup>,
    route<DouyinActive>,
    route<ReferenceActive>,
    debugRoute<MoveClock>,
    debugRoute<MutePlayer>,
};

std::span<const Endpoint> ServiceEndpoints() { return endpoints; }
