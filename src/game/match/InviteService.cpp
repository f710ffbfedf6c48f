#include "game/match/InviteService.h"

#include "game/account/Account.h"
#include "game/account/requests/InviteRequests.h"
#include "game/chat/AdminMessage.h"
#include "game/chat/ImClient.h"
#include "game/match/MatchmakingService.h"

static const std::string noTeam = "0";
static constexpr std::string_view busy = "inviteBusy";  // the answer of a phone in a battle

InviteService::InviteService(App& app) : app(app), data(app.Get<Data>()), api(app.Get<Api>()) {
    app.Get<ImClient>().heard.Listen(*this, [this](const Notice& notice) { Hear(notice); });
    api.loggingOut.Listen(*this, [this] {
        InviteQuit();
        inviteId = noTeam;
        unanswered.reset();
        invited.Set({});
    });
}

// --- the one who invites

Task<bool> InviteService::InviteCreate(std::int32_t toUserId, TeamPlayMode playMode) {
    return Entrust(app.loop, *this, Create(toUserId, playMode));
}

// The invitation that the cards speak of. The player may have said yes to somebody meanwhile.
Task<bool> InviteService::Prepare() {
    Task<Outcome<InviteCreateModel>> asked = api.InviteCreate(false);
    const Outcome<InviteCreateModel> made = co_await asked;
    if (!made || HasPaired()) co_return false;
    inviteId = std::to_string(made.data.id);
    co_return true;
}

Task<bool> InviteService::Create(std::int32_t toUserId, TeamPlayMode playMode) {
    if (!co_await Prepare()) co_return false;
    const SendCustomMessageRequest card{"invite", inviteId, std::to_string(int(playMode)),
                                        toUserId};
    const Outcome<> sent = co_await api.PostAsync(card);
    if (!sent)
        ToastPlayer(app, sent.message == "FriendOffline" ? "好友离线了……" : "组队遇到了一些问题……");
    co_return bool(sent);
}

Task<bool> InviteService::InviteGuildCreate(std::int32_t toGuildId, TeamPlayMode playMode) {
    return Entrust(app.loop, *this, CreateInGuild(toGuildId, playMode));
}

Task<bool> InviteService::CreateInGuild(std::int32_t toGuildId, TeamPlayMode playMode) {
    if (!co_await Prepare()) co_return false;
    auto& im = app.Get<ImClient>();
    ChatMessage card = im.CreateMessage("", std::to_string(toGuildId));
    card.contentType = ContentType::custom;
    card.customElem = CustomElem{"invite", inviteId, std::to_string(int(playMode))};
    Task<Outcome<ChatMessage>> sending = im.SendMessage(card);
    const Outcome<ChatMessage> sent = co_await sending;
    if (!sent) ToastPlayer(app, "组队遇到了一些问题……");
    co_return bool(sent);
}

// The friend has accepted, and may say so twice. Who fights meanwhile hears of it at home.
Task<> InviteService::OnInviteApproved() {
    if (HasPaired() || isApproving || inviteId == noTeam) co_return;
    isApprovalDue =
        !app.Find<MatchmakingService>() || app.Get<MatchData>().isInOrEnteringBattleScene;
    if (isApprovalDue) co_return;
    isApproving = true;
    const std::weak_ptr<StructUser> player = data.me;
    const std::string id = inviteId;
    Task<Outcome<std::shared_ptr<StructUser>>> asked = api.InviteApproved(id);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    isApproving = false;
    if (!partner || !data.IsSignedIn(player) || HasPaired()) co_return;
    ToastPlayer(app, "好友加入了小队！");
    Pair(partner.data, id, true);
}

// --- the one who is invited

void InviteService::InviteAccept(const Invitation& invitation) {
    invited.Set({});
    app.loop.Run(*this, Accept(invitation));
}

Task<> InviteService::Accept(Invitation invitation) {
    const std::weak_ptr<StructUser> player = data.me;
    const bool hasInvited = !HasPaired() && inviteId != noTeam;
    unanswered = invitation;
    Task<Outcome<std::shared_ptr<StructUser>>> asked =
        api.InviteAccept(std::to_string(invitation.userId), invitation.inviteId);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    if (!data.IsSignedIn(player)) co_return;
    if (partner || partner.ending == Ending::Refused) unanswered.reset();
    // Unless a friend has accepted the player's own invitation just now, which is told by itself.
    if (partner.message == "AlreadyInTeam" && !hasInvited) ToastPlayer(app, "你已在小队中……");
    if (!partner) co_return;
    partner.data->userId = invitation.userId;
    Pair(partner.data, invitation.inviteId, false);
    joined.Emit(invitation.mode);
}

// --- the team

void InviteService::Pair(std::shared_ptr<StructUser> user, std::string id, bool amOwner) {
    // A search for anyone ends, while it can; a battle that is already found is played first.
    auto* matchmaking = app.Find<MatchmakingService>();
    if (matchmaking && !HasPaired() && matchmaking->look.Get() == MatchLook::Matching)
        matchmaking->CancelMatchmakingAsync();
    isOwner = amOwner;
    inviteId = std::move(id);
    myScore.Set(0);
    friendScore.Set(0);
    invited.Set({});
    friendStatus.Set(FriendStatus::Online);
    pairedUser.Set(std::move(user));
}

void InviteService::AddScore(bool isMeWin) {
    Property<int>& score = isMeWin ? myScore : friendScore;
    score.Set(score.Get() + 1);
}

void InviteService::InviteQuit() {
    if (!HasPaired()) return;
    api.InviteQuit(isOwner, inviteId);
    isOwner = false;
    inviteId = noTeam;
    myScore.Set(0);
    friendScore.Set(0);
    pairedUser.Set(nullptr);
}

void InviteService::OnInvitedFriendQuit(std::string_view id) {
    if (!HasPaired() || id != inviteId) return;
    InviteQuit();
    friendStatus.Set(FriendStatus::Nofriend);
    if (app.Find<MatchmakingService>()) ToastPlayer(app, "好友离开了小队……");
}

void InviteService::ComeHome() {
    if (std::exchange(isApprovalDue, false)) app.loop.Run(*this, OnInviteApproved());
    app.loop.Run(app.Get<MatchmakingService>(), StayInTouch());
}

// Says that the player is at home, and hears whether the team still stands and the friend is there.
Task<> InviteService::StayInTouch() {
    constexpr double pause = 15;
    while (true) {
        if (!HasPaired()) co_await Until(app.loop, [this] { return HasPaired(); });
        const std::string team = inviteId;
        Task<Outcome<>> asked = api.Ask<InviteReadyRequest>(isOwner, team);
        const Outcome<> heard = co_await asked;
        if (heard.message == "InviteExpired") OnInvitedFriendQuit(team);
        if (heard.message == "FriendOffline" && team == inviteId)
            friendStatus.Set(FriendStatus::Offline);
        co_await Seconds(app.loop, pause);
    }
}

// --- what the game server tells

void InviteService::Hear(const Notice& notice) {
    if (notice.key == busy) return ToastPlayer(app, "好友正在战斗，打完就会看到你的邀请。");
    switch (GetAdminMessageType(notice.key)) {
        case IMMessageType::INVITE:
            return HearInvitation(notice);
        case IMMessageType::INVITEACCEPT:
            return app.loop.Run(*this, OnInviteApproved());
        case IMMessageType::INVITEQUIT:
            if (invited.Get() && invited.Get()->inviteId == notice.data) invited.Set({});
            return OnInvitedFriendQuit(notice.data);
        case IMMessageType::INVITEREADY:
            if (HasPaired()) return friendStatus.Set(FriendStatus::Online);
            // The friend is in a team with the player, who has missed it.
            return app.loop.Run(*this, unanswered && unanswered->inviteId == notice.data
                                           ? Accept(*unanswered)
                                           : OnInviteApproved());
        case IMMessageType::INVITESTARTBATTLE:
        case IMMessageType::INVITESTARTSNOWBALLBATTLE:
            return HearStart(notice);
        default:
            return;
    }
}

// The friend has found the battle. Who looks at something else is told which one it is.
void InviteService::HearStart(const Notice& notice) {
    auto* matchmaking = app.Find<MatchmakingService>();
    if (!matchmaking || !HasPaired()) return;
    const bool isDuel = notice.key == "inviteStartSnowBallBattle";
    if (isDuel != bool(matchmaking->duelButton))
        ToastPlayer(app, isDuel ? "好友开启了雪球大战！" : "好友开启了匹配！");
    matchmaking->OnInviteFriendStartBattle(notice.data);
}

void InviteService::HearInvitation(const Notice& notice) {
    const auto mode = notice.extension == "2" ? TeamPlayMode::SNOWBALL : TeamPlayMode::PVE;
    invited.Set(Invitation{notice.fromUserId, notice.fromName, notice.data, mode});
    if (app.Find<MatchmakingService>()) return;
    const SendCustomMessageRequest answer{std::string(busy), notice.data, "", notice.fromUserId};
    app.loop.Run(*this, [](Api& api, SendCustomMessageRequest answer) -> Task<> {
        (void)co_await api.PostAsync(answer);
    }(api, answer));
}
