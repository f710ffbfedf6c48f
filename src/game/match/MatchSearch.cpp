#include "game/match/MatchSearch.h"

#include <charconv>

#include "engine/core/Settings.h"
#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/Insist.h"
#include "game/data/AppVersion.h"
#include "game/data/PlayerLevel.h"
#include "game/match/InviteService.h"

// Seconds
static constexpr double friendCallsWithin = 6;    // with the ticket of a search that it has begun
static constexpr double forgottenAfter = 10;      // who is silent, by the game server
static constexpr double friendIsFreeWithin = 10;  // or a team's search ends

// By the clock, however few frames a phone draws: the game server matches nobody who is silent.
static Loop::Wait Pause(Loop& loop) {
    constexpr double seconds = 1;
    return Until(loop, [&clock = loop.clock, next = loop.clock.real + seconds] {
        return clock.real >= next;
    });
}

MatchSearch::MatchSearch(Object& object)
    : Component(object),
      data(app.Get<Data>()),
      api(app.Get<Api>()),
      invites(app.Get<InviteService>()) {}

// The game server makes the fighter of what it knows to be worn.
Task<> MatchSearch::AwaitEquipment() {
    const double latest = app.loop.clock.real + api.secondsAllowed;
    const auto isDue = [=, this] {
        return app.Get<Account>().HasToldAll() || app.loop.clock.real > latest;
    };
    if (!isDue()) co_await Until(app.loop, isDue);
}

Task<> MatchSearch::Single() {
    co_await AwaitEquipment();
    const StructUser& me = *data.me;
    const MatchPlayer player{.userId = me.userId,
                             .gender = me.profile.gender == "男" ? 1 : 2,
                             .level = GetLevel(app.Get<Tables>(), me.medal.Get()).level,
                             .city = me.profile.city / 100,
                             .version = GetVersion()};
    alone = CreateTicketRequest{app.Get<Settings>().Text("ConfigIdSingle"), {player}};
    if (co_await Create(*alone)) co_await WaitForMatch();
}

Task<> MatchSearch::Team(TeamPlayMode mode) {
    co_await AwaitEquipment();
    const bool isOwner = invites.IsOwner();
    const std::string invite = invites.GetInviteId();
    const TeamStartPreRequest prepare{isOwner, invite, GetVersion()};
    const Outcome<JoinData> prepared = co_await api.PostAsync(prepare);
    if (!prepared) co_return co_await TakeRefusal(prepared.message);
    if (!invites.HasPaired()) {  // the friend left just now
        end.emplace();
        co_return;
    }

    CreateTicketRequest create{app.Get<Settings>().Text("ConfigIdTeam"), {}};
    for (const StructUser* player : {data.me.get(), invites.pairedUser.Get().get()})
        create.players.push_back(
            {.userId = player->userId, .version = GetVersion(), .mode = int(mode)});
    if (!co_await Create(create)) co_return;

    app.loop.Run(*this, CallFriend({isOwner, invite, ticketId, int(mode), GetVersion()}));
    friendDueAt = app.loop.clock.real + friendIsFreeWithin;
    co_await WaitForMatch();
}

// Whether or not an answer comes back: the friend may be there already, and wait.
Task<> MatchSearch::CallFriend(TeamStartRequest start) {
    Task<Outcome<JoinData>> calling = Entrust(app.loop, api, Insist(app, api, std::move(start)));
    const Outcome<JoinData> called = co_await calling;
    if (!called && !end && look == MatchLook::Matching) co_await TakeRefusal(called.message);
}

Task<> MatchSearch::TakeRefusal(std::string key) {
    if (key == "FriendAlreadyStart") {  // its ticket is under way to us: another search follows it
        co_await Seconds(app.loop, friendCallsWithin);
        end.emplace();
    } else if (key == "NoValidInvite") {
        end = {.words = "好友重启了游戏，重新邀请一次……", .isFriendGone = true};
    } else if (key == "FriendOffline") {
        end = {.words = "好友离线了……", .isFriendGone = true};
    } else {
        end = {.words = "匹配遇到了一些问题……"};
    }
}

Task<> MatchSearch::Follow(std::string ticket) {
    look = MatchLook::UnCancel;
    ticketId = std::move(ticket);
    return WaitForMatch();
}

// --- the ticket

Task<> DeleteTicket(Api& api, std::string id) {
    const DeleteTicketRequest ask{std::move(id)};
    (void)co_await api.PostAsync(ask);
}

// Of a search that has been dropped meanwhile nothing stays behind.
static Task<Outcome<MatchTicket>> AskForTicket(Api& api, Life search, CreateTicketRequest ask) {
    Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
    // The ticket may be there, and somebody wait in its battle: then the same one comes again.
    if (!IsAnswered(ticket) && !search.Ended()) ticket = co_await api.PostAsync(ask);
    if (ticket && search.Ended()) co_await DeleteTicket(api, ticket.data.id);
    co_return ticket;
}

Task<bool> MatchSearch::Create(CreateTicketRequest ask) {
    Task<Outcome<MatchTicket>> asking =
        Entrust(app.loop, api, AskForTicket(api, Life(*this), std::move(ask)));
    const Outcome<MatchTicket> ticket = co_await asking;
    if (ticket) {
        ticketId = ticket.data.id;
        app.log.LogDebug("[MatchMaking] 门票创建成功：" + ticketId);
    } else {
        app.log.LogDebug("[MatchMaking] 无法创建 Match 门票：" + ticket.message);
        end.emplace();
    }
    co_return bool(ticket);
}

Task<> MatchSearch::WaitForMatch() {
    double heardAt = app.loop.clock.real;
    while (true) {
        const GetTicketRequest ask{ticketId};
        // By when it is asked: a late answer tells of what was.
        const bool isOverdue = friendDueAt && app.loop.clock.real > *friendDueAt;
        const Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
        const std::string& status = ticket.data.status;
        const double now = app.loop.clock.real;
        const bool isLost = !IsAnswered(ticket) && now < heardAt + forgottenAfter;
        // The player was in another app for a while, or the game server has started anew.
        const bool isForgotten = alone && ticket.message == "NoSuchTicket";
        if (isForgotten && !co_await Create(*alone)) co_return;
        if (!isLost && !isForgotten && (!ticket || status == "error")) break;
        if (ticket || isForgotten) heardAt = now;
        if (status == "created" && friendDueAt && !invites.HasPaired()) {
            end = {.words = nullptr};  // the player has been told that the friend has left
            co_return;
        }
        if (status == "created" && isOverdue) {
            co_await DeleteTicket(api, ticketId);  // or it opens a battle that nobody enters
            end = {.words = "好友还在战斗中……"};
            co_return;
        }
        if (status == "created" && !invites.HasPaired()) {
            isClickable = true;
            look = MatchLook::Matching;  // anew, should the companion have left just now
        }
        if (status == "awaitingAssignment" || status == "matched") {
            isClickable = false;
            look = MatchLook::UnCancel;
        }
        if (status == "matched" && ticket.data.assignment) {
            co_await WaitForRoomReadyToConnect(*ticket.data.assignment);
            if (end) co_return;
            continue;  // the companion may have left just now
        }
        co_await Pause(app.loop);
    }
    end.emplace();
}

// "A/B": players use the second port.
static std::uint16_t PortOf(const std::string& gamePorts) {
    std::uint16_t port = 0;
    const std::size_t slash = gamePorts.find('/');
    if (slash != gamePorts.npos)
        std::from_chars(&gamePorts[slash] + 1, gamePorts.data() + gamePorts.size(), port);
    return port;
}

Task<> MatchSearch::WaitForRoomReadyToConnect(Assignment assignment) {
    const std::uint16_t port = PortOf(assignment.gamePorts);
    const RoomExistedRequest ask{assignment.roomId};
    while (port != 0 && triesForRoom-- > 0) {
        co_await Pause(app.loop);
        const Outcome<> exists = co_await api.PostAsync(ask);
        if (exists.ending == Ending::Refused) co_return;
        if (!exists) continue;
        end = {MatchStruct{.ip = assignment.ip, .port = port, .matchRoomId = assignment.roomId}};
        co_return;
    }
    end.emplace();
}
