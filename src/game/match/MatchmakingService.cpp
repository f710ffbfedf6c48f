#include "game/match/MatchmakingService.h"

#include <charconv>

#include "engine/core/Settings.h"
#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/Insist.h"
#include "game/account/requests/InviteRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/data/AppVersion.h"
#include "game/data/PlayerLevel.h"
#include "game/match/Launch.h"

// Seconds
static constexpr double pollSeconds = 1;
static constexpr double buttonSeconds = 0.2;    // in which buttons turn back to normal
static constexpr double friendCallsWithin = 6;  // with the ticket of a search that it has begun
static constexpr double forgottenAfter = 10;    // who is silent, by the game server
static constexpr int triesForRoom = 10;

MatchmakingService::MatchmakingService(Object& object)
    : Component(object),
      data(app.Get<Data>()),
      api(app.Get<Api>()),
      invites(app.Get<InviteService>()) {
    api.loggingOut.Listen(*this, [this] { CancelMatchmakingAsync(); });
}

void MatchmakingService::Start() {
    app.Get<MatchData>().isInOrEnteringBattleScene = false;
    invites.ComeHome();
}

bool MatchmakingService::Begin() {
    if (IsMatchmaking() || !isClickable) return false;
    ++search;
    isClickable = false;
    data.mode = ModeType::REMOTECLIENT;
    look.Set(MatchLook::Matching);
    return true;
}

void MatchmakingService::SingleAsync() {
    if (!Begin()) return;
    api.Tell<InviteClearRequest>();
    app.loop.Run(*this, Search());
}

// The game server makes the fighter of what it knows to be worn.
Task<> MatchmakingService::AwaitEquipment() {
    const double latest = app.loop.clock.real + api.secondsAllowed;
    const auto isDue = [=, this] {
        return app.Get<Account>().HasToldAll() || app.loop.clock.real > latest;
    };
    if (!isDue()) co_await Until(app.loop, isDue);
}

Task<> MatchmakingService::Search() {
    const int mine = search;
    co_await AwaitEquipment();
    if (mine != search) co_return;
    const StructUser& me = *data.me;
    const MatchPlayer player{.userId = me.userId,
                             .gender = me.profile.gender == "男" ? 1 : 2,
                             .level = GetLevel(app.Get<Tables>(), me.medal.Get()).level,
                             .city = me.profile.city / 100,
                             .version = GetVersion()};
    const CreateTicketRequest ask{app.Get<Settings>().Text("ConfigIdSingle"), {player}};
    if (co_await Create(ask)) co_await WaitForMatch();
}

Task<bool> MatchmakingService::Create(CreateTicketRequest ask) {
    const int mine = search;
    Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
    // The ticket may be there, and somebody wait in its battle: then the same one comes again.
    if (!IsAnswered(ticket) && mine == search) ticket = co_await api.PostAsync(ask);
    if (mine != search) {  // cancelled meanwhile, and perhaps begun anew
        if (ticket) app.loop.Run(api, DeleteTicket(api, ticket.data.id));
        co_return false;
    }
    if (!ticket) {
        app.log.LogDebug("[MatchMaking] 无法创建 Match 门票：" + ticket.message);
        CancelAsError();
        co_return false;
    }
    ticketId = ticket.data.id;
    app.log.LogDebug("[MatchMaking] 门票创建成功：" + ticketId);
    co_return true;
}

// --- with a friend

void MatchmakingService::TeamAsync(TeamPlayMode mode) {
    if (invites.HasPaired() && Begin()) app.loop.Run(*this, SearchAsTeam(mode));
}

Task<> MatchmakingService::SearchAsTeam(TeamPlayMode mode) {
    const int mine = search;
    co_await AwaitEquipment();
    if (mine != search) co_return;
    const bool isOwner = invites.IsOwner();
    const std::string invite = invites.GetInviteId();
    const TeamStartPreRequest prepare{isOwner, invite, GetVersion()};
    const Outcome<JoinData> prepared = co_await api.PostAsync(prepare);
    if (mine != search) co_return;
    if (!prepared) co_return TakeRefusal(prepared.message);
    if (!invites.HasPaired()) co_return CancelAsError();  // the friend left just now

    CreateTicketRequest create{app.Get<Settings>().Text("ConfigIdTeam"), {}};
    for (const StructUser* player : {data.me.get(), invites.pairedUser.Get().get()})
        create.players.push_back(
            {.userId = player->userId, .version = GetVersion(), .mode = int(mode)});
    if (!co_await Create(create)) co_return;

    const TeamStartRequest start{isOwner, invite, ticketId, int(mode), GetVersion()};
    Task<Outcome<JoinData>> starting = Insist(app, api, start);  // the friend may know already
    const Outcome<JoinData> started = co_await starting;
    if (mine != search) co_return;  // the friend left, or its own start came first
    if (!started) co_return TakeRefusal(started.message);
    co_await WaitForMatch();
}

void MatchmakingService::TakeRefusal(const std::string& message) {
    if (message == "FriendAlreadyStart") {  // its ticket is under way to us
        friendCalls = app.loop.Delay(*this, friendCallsWithin, [this] { CancelAsError(); });
        return;
    }
    const bool isGone = message == "NoValidInvite", isOffline = message == "FriendOffline";
    if (isGone || isOffline) invites.OnInvitedFriendQuit(invites.GetInviteId());
    CancelMatchmakingAsync();
    ToastPlayer(app, isGone      ? "好友重启了游戏，重新邀请一次……"
                     : isOffline ? "好友离线了……"
                                 : "匹配遇到了一些问题……");
}

void MatchmakingService::OnInviteFriendStartBattle(std::string ticket) {
    if (ticket == ticketId) return;  // it was told twice
    ++search;
    app.loop.Stop(friendCalls);
    isClickable = false;
    data.mode = ModeType::REMOTECLIENT;
    look.Set(MatchLook::UnCancel);
    ticketId = std::move(ticket);
    app.loop.Run(*this, WaitForMatch());
}

// --- the ticket

Task<> MatchmakingService::WaitForMatch() {
    const GetTicketRequest ask{ticketId};
    double heardAt = app.loop.clock.real;
    while (true) {
        const Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
        if (ticketId != ask.id) co_return;  // the player has thought better of it
        const std::string& status = ticket.data.status;
        const double now = app.loop.clock.real;
        const bool isLost = !IsAnswered(ticket) && now < heardAt + forgottenAfter;
        if (!isLost && (!ticket || status == "error")) co_return CancelAsError();
        if (ticket) heardAt = now;
        if (status == "created" && !invites.HasPaired()) {
            isClickable = true;
            look.Set(MatchLook::Matching);  // anew, should the companion have left just now
        }
        if (status == "awaitingAssignment") {
            isClickable = false;
            look.Set(MatchLook::UnCancel);
        }
        if (status == "matched" && ticket.data.assignment)
            co_return co_await MatchAndConnect(*ticket.data.assignment);
        co_await Seconds(app.loop, pollSeconds);
        if (ticketId != ask.id) co_return;
    }
}

// "A/B": players use the second port.
static std::uint16_t PortOf(const std::string& gamePorts) {
    std::uint16_t port = 0;
    const std::size_t slash = gamePorts.find('/');
    if (slash != gamePorts.npos)
        std::from_chars(&gamePorts[slash] + 1, gamePorts.data() + gamePorts.size(), port);
    return port;
}

Task<> MatchmakingService::MatchAndConnect(Assignment assignment) {
    isClickable = false;
    look.Set(MatchLook::UnCancel);
    const std::uint16_t port = PortOf(assignment.gamePorts);
    const bool isReady = co_await WaitForRoomReadyToConnect(assignment.roomId);
    if (ticketId.empty()) co_return;  // the player has logged out
    if (!isReady || port == 0) co_return CancelAsError();
    app.Get<MatchData>().info = {
        .ip = assignment.ip, .port = port, .matchRoomId = assignment.roomId};
    const bool isEntering = co_await Launch(app);
    if (!isEntering) CancelAsError();
}

Task<bool> MatchmakingService::WaitForRoomReadyToConnect(std::string matchRoomId) {
    const RoomExistedRequest ask{std::move(matchRoomId)};
    for (int i = 0; i < triesForRoom; ++i) {
        co_await Seconds(app.loop, pollSeconds);
        const Outcome<> exists = co_await api.PostAsync(ask);
        if (exists) co_return true;
    }
    co_return false;
}

// --- the end of a search

void MatchmakingService::CancelAsError() {
    ToastPlayer(app, "匹配失败了……");
    CancelMatchmakingAsync();
}

void MatchmakingService::CancelMatchmakingAsync() {
    ++search;
    if (!IsMatchmaking()) return;
    app.loop.Stop(friendCalls);
    isClickable = false;
    const std::string ticket = std::exchange(ticketId, "");
    if (!ticket.empty() && !invites.HasPaired()) app.loop.Run(api, DeleteTicket(api, ticket));
    app.Get<MatchData>().info.roomId = 0;
    look.Set(MatchLook::Normal);
    app.loop.Delay(*this, buttonSeconds, [this] { isClickable = true; });
}

Task<> MatchmakingService::DeleteTicket(Api& api, std::string id) {
    const DeleteTicketRequest ask{std::move(id)};
    (void)co_await api.PostAsync(ask);
}

// --- what must wait

bool IsMatchmaking(const App& app) {
    const auto* service = app.Find<MatchmakingService>();
    return service && service->IsMatchmaking();
}

std::string WhyNot(const App& app, std::string_view activity) {
    const char* why = IsMatchmaking(app)                     ? "匹配中不能"
                      : app.Get<InviteService>().HasPaired() ? "组队中不能"
                                                             : nullptr;
    return why ? why + std::string(activity) + "……" : "";
}

std::string WhyNotChange(const App& app, std::string_view what) {
    return IsMatchmaking(app) ? "匹配过程中无法修改" + std::string(what) + "…" : "";
}
