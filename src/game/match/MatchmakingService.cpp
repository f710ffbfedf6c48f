#include "game/match/MatchmakingService.h"

#include <charconv>

#include "engine/core/Settings.h"
#include "game/data/AppVersion.h"
#include "game/data/PlayerLevel.h"
#include "game/match/Launch.h"
#include "game/session/MatchData.h"

static constexpr double pollSeconds = 1;
static constexpr double buttonSeconds = 0.2;  // in which buttons turn back to normal
static constexpr int triesForRoom = 10;

MatchmakingService::MatchmakingService(Object& object)
    : Component(object), data(app.Get<Data>()), api(app.Get<Api>()) {
    api.loggedOut.Listen(*this, [this] { CancelMatchmakingAsync(); });
}

void MatchmakingService::SingleAsync() {
    if (IsMatchmaking() || !isClickable) return;
    isClickable = false;
    look.Set(MatchLook::Matching);
    api.InviteClear();
    app.loop.Run(*this, Search());
}

Task<> MatchmakingService::Search() {
    const StructUser& me = *data.me;
    const MatchPlayer player{.userId = me.userId,
                             .gender = me.profile.gender == "男" ? 1 : 2,
                             .level = GetLevel(app.Get<Tables>(), me.medal.Get()).level,
                             .city = me.profile.city / 100,
                             .version = GetVersion()};
    const CreateTicketRequest ask{app.Get<Settings>().Text("ConfigIdSingle"), {player}};
    const Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
    if (!ticket) {
        app.log.LogDebug("[MatchMaking] 无法创建 Match 门票：" + ticket.message);
        co_return CancelAsError();
    }
    ticketId = ticket.data.id;
    app.log.LogDebug("[MatchMaking] 门票创建成功：" + ticketId);
    co_await WaitForMatch();
}

Task<> MatchmakingService::WaitForMatch() {
    const GetTicketRequest ask{ticketId};
    while (true) {
        const Outcome<MatchTicket> ticket = co_await api.PostAsync(ask);
        if (ticketId != ask.id) co_return;  // the player has thought better of it
        const std::string& status = ticket.data.status;
        if (!ticket || status == "error") co_return CancelAsError();
        if (status == "created") isClickable = true;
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
    app.Get<MatchData>().info = {.ip = assignment.ip,
                                 .port = port,
                                 .matchRoomId = assignment.roomId,
                                 .secret = assignment.secret};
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

void MatchmakingService::CancelAsError() {
    ToastPlayer(app, "匹配失败了……");
    CancelMatchmakingAsync();
}

void MatchmakingService::CancelMatchmakingAsync() {
    if (!IsMatchmaking()) return;
    isClickable = false;
    if (!ticketId.empty()) app.loop.Run(api, DeleteTicket(api, std::exchange(ticketId, "")));
    app.Get<MatchData>().info.roomId = 0;
    look.Set(MatchLook::Normal);
    app.loop.Delay(*this, buttonSeconds, [this] { isClickable = true; });
}

Task<> MatchmakingService::DeleteTicket(Api& api, std::string id) {
    const DeleteTicketRequest ask{std::move(id)};
    (void)co_await api.PostAsync(ask);
}
