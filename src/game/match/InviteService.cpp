#include "game/match/InviteService.h"

#include "game/account/Account.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ImClient.h"
#include "game/data/AppVersion.h"
#include "game/data/UserData.h"
#include "game/match/MatchmakingService.h"
#include "game/start/Scenes.h"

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
        postponed.reset();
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
        app.Get<Scenes>().IsHome() && !app.Get<MatchData>().isInOrEnteringBattleScene;
    joining = isHome ? Joining::Approving : Joining::ApprovalDue;
    if (!isHome) co_return;
    const std::weak_ptr<StructUser> player = data.me;
    const std::string id = inviteId;
    Task<Outcome<InviteAcceptModel>> asked = api.InviteApproved(id);
    const Outcome<InviteAcceptModel> approved = co_await asked;
    if (!data.IsSignedIn(player)) co_return;
    joining = Joining::Nobody;
    if (!approved || HasPaired()) co_return;
    ToastPlayer(app, "好友加入了小队！");
    Pair(approved.data, id, true);
}

// --- the one who is invited

void InviteService::InviteAccept(const Invitation& invitation) {
    const Invitation accepted = invitation;
    invited.Set({});
    if (!IsMatchmaking(app)) return app.loop.Run(*this, Accept(accepted));
    postponed = accepted;
    ToastPlayer(app, "匹配时无法加入……");
}

void InviteService::OfferAgain() {
    if (postponed) app.loop.Run(*this, Offer(*std::exchange(postponed, {})));
}

// Unless the friend plays with somebody else by now.
Task<> InviteService::Offer(Invitation invitation) {
    const std::weak_ptr<StructUser> player = data.me;
    Task<Outcome<>> asked = api.Ask<InviteHoldsRequest>(std::to_string(invitation.userId),
                                                        GetVersion(), invitation.inviteId);
    const Outcome<> holds = co_await asked;
    if (holds.ending == Ending::Refused || HasPaired() || !data.IsSignedIn(player)) co_return;
    if (!invited.Get()) invited.Set(invitation);
}

Task<> InviteService::Accept(Invitation invitation) {
    const std::weak_ptr<StructUser> player = data.me;
    const bool hasInvited = !HasPaired() && inviteId != noTeam;
    joining = Joining::Accepting;
    Task<Outcome<InviteAcceptModel>> asked =
        api.InviteAccept(std::to_string(invitation.userId), invitation.inviteId);
    Outcome<InviteAcceptModel> accepted = co_await asked;
    if (!data.IsSignedIn(player)) co_return;
    if (joining == Joining::Accepting) joining = Joining::Nobody;
    // Unless a friend has accepted the player's own invitation just now, which is told by itself.
    if (accepted.message == "AlreadyInTeam" && !hasInvited) ToastPlayer(app, "你已在小队中……");
    if (!accepted) co_return;
    accepted.data.profile.user = invitation.userId;
    Pair(accepted.data, invitation.inviteId, false);
    joined.Emit(invitation.mode);
}

// --- the team

void InviteService::Pair(const InviteAcceptModel& told, std::string id, bool amOwner) {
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
    AskSoon();
    Meet(told);
}

void InviteService::Meet(const InviteAcceptModel& told) {
    if (HasPaired() && told == partner) return;
    partner = told;
    const StructUserRaw user{.profile = told.profile,
                             .item = told.item,
                             .relationship = RelationshipType::FRIEND,
                             .card = told.card};
    pairedUser.Set(UserDataNormalize(app.Get<Tables>(), user, 1));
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
    if (app.Get<Scenes>().IsHome()) ToastPlayer(app, "好友离开了小队……");
}

void InviteService::ComeHome() {
    if (joining == Joining::ApprovalDue) app.loop.Run(*this, OnInviteApproved());
    OfferAgain();
    app.loop.Run(app.Get<MatchmakingService>(), StayInTouch());
}

// Says that the player is at home, and hears how the team stands, if it still does.
Task<> InviteService::StayInTouch() {
    constexpr double pause = 15, soon = 2;
    const double& now = app.loop.clock.time;
    AskSoon();
    while (true) {
        co_await Until(app.loop, [&] { return HasPaired() && now >= askAt; });
        askAt = now + pause;
        const std::string team = inviteId;
        Task<Outcome<TeamModel>> asked = api.Ask<InviteReadyRequest>(isOwner, team);
        const Outcome<TeamModel> heard = co_await asked;
        if (heard.ending == Ending::NoAnswer) askAt = std::min(askAt, now + soon);
        if (heard.message == "InviteExpired") OnInvitedFriendQuit(team);
        if (!heard || team != inviteId) continue;
        if (!heard.data.isPartnerThere) friendStatus.Set(FriendStatus::Offline);
        myScore.Set(heard.data.myScore);
        friendScore.Set(heard.data.partnerScore);
        Meet(heard.data.partner);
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
void InviteService::HearStart(const std::string& ticket, bool isSnowballs) {
    auto* matchmaking = app.Find<MatchmakingService>();
    if (!matchmaking || !HasPaired()) return;
    if (isSnowballs != bool(matchmaking->snowballsButton))
        ToastPlayer(app, isSnowballs ? "好友开启了雪球大战！" : "好友开启了匹配！");
    matchmaking->OnInviteFriendStartBattle(ticket);
}

void InviteService::HearInvitation(const Notice& notice) {
    invited.Set(
        Invitation{notice.fromUserId, notice.fromName, notice.data, PlayModeOf(notice.extension)});
    if (!app.Get<Scenes>().IsHome()) api.Tell<InviteBusyRequest>(notice.fromUserId);
}
