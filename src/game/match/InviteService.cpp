#include "game/match/InviteService.h"

#include "game/account/Account.h"
#include "game/account/requests/InviteRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ImClient.h"
#include "game/match/MatchmakingService.h"

static const std::string noTeam = "0";

static std::string TextOf(TeamPlayMode mode) { return std::to_string(int(mode)); }

TeamPlayMode PlayModeOf(std::string_view text) {
    return text == TextOf(TeamPlayMode::SNOWBALL) ? TeamPlayMode::SNOWBALL : TeamPlayMode::PVE;
}

InviteService::InviteService(App& app) : app(app), data(app.Get<Data>()), api(app.Get<Api>()) {
    app.Get<ImClient>().heard.Listen(*this, [this](const Notice& notice) { Hear(notice); });
    api.loggingOut.Listen(*this, [this] {
        InviteQuit();
        inviteId = noTeam;
        joining = Joining::Nobody;
        invited.Set({});
    });
}

// --- the one who invites

Task<bool> InviteService::InviteCreate(std::int32_t toUserId, TeamPlayMode playMode) {
    return Entrust(app.loop, *this, Ask(toUserId, 0, playMode));
}

Task<bool> InviteService::InviteGuildCreate(std::int32_t toGuildId, TeamPlayMode playMode) {
    return Entrust(app.loop, *this, Ask(0, toGuildId, playMode));
}

Task<bool> InviteService::Ask(std::int32_t user, std::int32_t guild, TeamPlayMode playMode) {
    Task<Outcome<InviteCreateModel>> asked = api.InviteCreate(false);
    const Outcome<InviteCreateModel> made = co_await asked;
    if (!made || HasPaired())
        co_return false;  // the player may have said yes to somebody meanwhile
    inviteId = std::to_string(made.data.id);
    Outcome<> sent;
    if (guild > 0) {
        auto& im = app.Get<ImClient>();
        ChatMessage card = im.CreateMessage("", std::to_string(guild));
        card.contentType = ContentType::custom;
        card.customElem = CustomElem{NoticeKey::invite, inviteId, TextOf(playMode)};
        Task<Outcome<ChatMessage>> sending = im.SendMessage(card);
        sent.ending = (co_await sending).ending;
    } else {
        const SendCustomMessageRequest card{NoticeKey::invite, inviteId, TextOf(playMode), user};
        sent = co_await api.PostAsync(card);
        if (sent) api.Tell<PushRequest>(user);
    }
    if (!sent)
        ToastPlayer(app, sent.message == "FriendOffline" ? "好友离线了……" : "组队遇到了一些问题……");
    co_return bool(sent);
}

// The friend has accepted, and may say so twice. Who fights meanwhile hears of it at home.
Task<> InviteService::OnInviteApproved() {
    if (HasPaired() || joining == Joining::Approving || inviteId == noTeam) co_return;
    const bool isHome =
        app.Find<MatchmakingService>() && !app.Get<MatchData>().isInOrEnteringBattleScene;
    joining = isHome ? Joining::Approving : Joining::ApprovalDue;
    if (!isHome) co_return;
    const std::weak_ptr<StructUser> player = data.me;
    const std::string id = inviteId;
    Task<Outcome<std::shared_ptr<StructUser>>> asked = api.InviteApproved(id);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    if (!data.IsSignedIn(player)) co_return;
    joining = Joining::Nobody;
    if (!partner || HasPaired()) co_return;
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
    joining = Joining::Accepting;
    Task<Outcome<std::shared_ptr<StructUser>>> asked =
        api.InviteAccept(std::to_string(invitation.userId), invitation.inviteId);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    if (!data.IsSignedIn(player)) co_return;
    if (joining == Joining::Accepting) joining = Joining::Nobody;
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
    if (joining == Joining::ApprovalDue) app.loop.Run(*this, OnInviteApproved());
    app.loop.Run(app.Get<MatchmakingService>(), StayInTouch());
}

// Says that the player is at home, and hears whether the team still stands and the friend is there.
Task<> InviteService::StayInTouch() {
    constexpr double pause = 15, soon = 2;
    while (true) {
        if (!HasPaired()) co_await Until(app.loop, [this] { return HasPaired(); });
        const std::string team = inviteId;
        Task<Outcome<>> asked = api.Ask<InviteReadyRequest>(isOwner, team);
        const Outcome<> heard = co_await asked;
        if (heard.message == "InviteExpired") OnInvitedFriendQuit(team);
        if (heard.message == "FriendOffline" && team == inviteId)
            friendStatus.Set(FriendStatus::Offline);
        co_await Seconds(app.loop, heard.ending == Ending::NoAnswer ? soon : pause);
    }
}

// --- what the game server tells

void InviteService::Hear(const Notice& notice) {
    const auto is = [&](const char* key) { return notice.key == key; };
    if (is(NoticeKey::invite)) HearInvitation(notice);
    if (is(NoticeKey::inviteBusy)) ToastPlayer(app, "好友正在战斗，打完就会看到你的邀请。");
    if (is(NoticeKey::inviteAccept)) app.loop.Run(*this, OnInviteApproved());
    if (is(NoticeKey::inviteAsk))  // perhaps before it has heard that the friend has accepted
        api.Tell<InviteReadyRequest>(isOwner || !HasPaired(), notice.data);
    if (is(NoticeKey::inviteReady)) HearReady(notice.data);
    if (is(NoticeKey::inviteStartBattle)) HearStart(notice.data, false);
    if (is(NoticeKey::inviteStartSnowBallBattle)) HearStart(notice.data, true);
    if (!is(NoticeKey::inviteQuit)) return;
    if (invited.Get() && invited.Get()->inviteId == notice.data) invited.Set({});
    OnInvitedFriendQuit(notice.data);
}

// The friend is in a team with the player, who may have missed it.
void InviteService::HearReady(const std::string& team) {
    if (HasPaired()) return friendStatus.Set(FriendStatus::Online);
    if (team == inviteId) return app.loop.Run(*this, OnInviteApproved());
    // Joining it has failed, as far as the player knows.
    if (joining != Joining::Accepting) api.InviteQuit(false, team);
}

// The friend has found the battle. Who looks at something else is told which one it is.
void InviteService::HearStart(const std::string& ticket, bool isDuel) {
    auto* matchmaking = app.Find<MatchmakingService>();
    if (!matchmaking || !HasPaired()) return;
    if (isDuel != bool(matchmaking->duelButton))
        ToastPlayer(app, isDuel ? "好友开启了雪球大战！" : "好友开启了匹配！");
    matchmaking->OnInviteFriendStartBattle(ticket);
}

void InviteService::HearInvitation(const Notice& notice) {
    invited.Set(
        Invitation{notice.fromUserId, notice.fromName, notice.data, PlayModeOf(notice.extension)});
    if (!app.Find<MatchmakingService>())
        api.Tell<SendCustomMessageRequest>(NoticeKey::inviteBusy, notice.data, "",
                                           notice.fromUserId);
}
