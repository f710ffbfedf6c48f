#include "game/match/InviteService.h"

#include "engine/core/WallClock.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ImClient.h"
#include "game/data/AppVersion.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/Tables.h"
#include "game/data/UserData.h"
#include "game/match/MatchmakingService.h"
#include "game/ui/Scenes.h"

static constexpr double never = std::numeric_limits<double>::infinity();

static std::string TextOf(TeamPlayMode mode) { return std::to_string(int(mode)); }

TeamPlayMode PlayModeOf(std::string_view text) {
    return text == TextOf(TeamPlayMode::SNOWBALL) ? TeamPlayMode::SNOWBALL : TeamPlayMode::PVE;
}

InviteService::InviteService(App& app) : app(app), data(app.Get<Data>()), api(app.Get<Api>()) {
    app.Get<ImClient>().noticeReceived.Listen(
        *this, [this](const Notice& notice) { HandleNotice(notice); });
    team.Watch(*this, &TeamModel::partner, [this](const InviteAcceptModel& partner) {
        const StructUserRaw user{.profile = partner.profile,
                                 .item = partner.item,
                                 .relationship = RelationshipType::FRIEND,
                                 .card = partner.card};
        const bool hasPartner = partner.profile.user > 0;
        pairedUser.Set(hasPartner ? UserDataNormalize(this->app.Get<Tables>(), user, 1) : nullptr);
    });
    api.loggingOut.Listen(*this, [this] {
        InviteQuit();
        pendingInvitation.Set({});
        isNewSession = true;
    });
}

Task<bool> InviteService::InviteCreate(std::int32_t toUserId, TeamPlayMode playMode) {
    return RunDetached(app.loop, *this, SendInvitation(toUserId, 0, playMode));
}

Task<bool> InviteService::InviteGuildCreate(std::int32_t toGuildId, TeamPlayMode playMode) {
    return RunDetached(app.loop, *this, SendInvitation(0, toGuildId, playMode));
}

Task<bool> InviteService::SendInvitation(std::int32_t user, std::int32_t guild,
                                         TeamPlayMode playMode) {
    const Response<InviteCreateModel> created = co_await api.InviteCreate(false);
    if (!created) {
        ReloadTeamSoon();  // the player may already be in a team without knowing it
        co_return false;
    }
    const CustomElem invitation{NoticeKey::invite, std::to_string(created.data.id),
                                TextOf(playMode)};
    auto& im = app.Get<ImClient>();
    ChatMessage message = im.CreateMessage("", guild > 0 ? std::to_string(guild) : "");
    const std::tuple key(user, guild, invitation.description, playMode);
    // After this time, another attempt is a new invitation, and members of the guild are notified
    // again.
    constexpr int retrySeconds = 60;
    const std::int64_t now = app.Get<WallClock>().Now();
    UnconfirmedMessage& unconfirmed = unconfirmedMessages[key];
    if (now >= unconfirmed.createdAt + retrySeconds) unconfirmed = {message.clientMsgID, now};
    message.clientMsgID = unconfirmed.id;
    Response<> sent;
    if (guild > 0) {
        message.contentType = ContentType::custom;
        message.customElem = invitation;
        sent.status = (co_await im.SendMessage(message)).status;
    } else {
        sent = co_await api.Call<SendCustomMessageRequest>(invitation.data, invitation.description,
                                                           invitation.extension, user,
                                                           message.clientMsgID);
        if (sent) api.SendInBackground<PushRequest>(user);
    }
    if (sent)
        unconfirmedMessages.erase(key);
    else
        ToastPlayer(app, sent.message == "FriendOffline" ? "好友离线了……" : "组队遇到了一些问题……");
    co_return bool(sent);
}

void InviteService::InviteAccept(Invitation invitation) {
    pendingInvitation.Set({});
    app.loop.Run(*this, Accept(std::move(invitation)));
}

// Returns when the player no longer searches, or has entered a battle.
Task<> InviteService::EndSearchForStrangers() {
    const auto canCancel = [this] {
        const auto* matchmaking = app.Find<MatchmakingService>();
        return !matchmaking || matchmaking->IsClickable();
    };
    co_await Until(app.loop, canCancel);
    if (auto* matchmaking = app.Find<MatchmakingService>()) matchmaking->CancelMatchmakingAsync();
    co_await Until(app.loop, [this] { return !IsMatchmaking(app); });
}

Task<> InviteService::Accept(Invitation invitation) {
    const std::weak_ptr<StructUser> player = data.me;
    if (IsMatchmaking(app) && !HasPaired()) {
        co_await EndSearchForStrangers();
        if (!data.IsSignedIn(player)) co_return;
        // A battle was found first.
        if (!app.Get<Scenes>().IsHome()) co_return OfferInvitation(std::move(invitation));
    }
    const Response<InviteAcceptModel> accepted =
        co_await api.InviteAccept(std::to_string(invitation.userId), invitation.inviteId);
    if (!data.IsSignedIn(player)) co_return;
    ReloadTeamSoon();
    if (accepted.status == RequestStatus::NoResponse) pendingInvitation.Set(invitation);
    // The player or the friend may have left the team again before this response has arrived.
    if (!accepted || invitation.inviteId == endedTeam) co_return;
    ApplyTeam(
        {.id = accepted.data.id, .partner = accepted.data, .friendStatus = FriendStatus::Online});
    joined.Emit(invitation.mode);
}

// Reports to the game server that the player is at home, and fetches the state of the team.
Task<> InviteService::PollTeam() {
    constexpr double retryDelay = 2;
    const double& now = app.loop.clock.time;
    const bool& isAway = app.Get<MatchData>().isInOrEnteringBattleScene;
    ReloadTeamSoon();
    while (true) {
        co_await Until(app.loop, [&] { return now >= nextPollAt && !isAway; });
        nextPollAt = never;
        const Response<TeamModel> response =
            co_await api.Call<InviteReadyRequest>(team.Get().isP1, GetInviteId());
        // ReloadTeamSoon was called in the meantime, so this response may be outdated.
        if (nextPollAt != never) continue;
        const bool hasEnded = response && std::to_string(response.data.id) == endedTeam;
        // The game server may not know that the player has left, for example if the phone had no
        // connection when they signed out.
        if (hasEnded) api.InviteQuit(response.data.isP1, endedTeam);
        if (response && !hasEnded)
            ApplyTeam(response.data);
        else if (IsFinalResponse(response))
            OnTeamEnded();
        if (!IsFinalResponse(response))
            nextPollAt = now + retryDelay;
        else if (HasPaired())
            nextPollAt = now + readyInterval;
    }
}

void InviteService::ApplyTeam(const TeamModel& current) {
    const bool isNew = current.id != team.Get().id;
    if (isNew) app.Get<GSubjects>().relation.lastRemovedFriend = 0;
    team.Set(current);
    if (isNew) pendingInvitation.Set({});
    if (isNew && current.isP1) ToastPlayer(app, "好友加入了小队！");
}

// Removes the team and tells the player that the friend has left. The toast is not shown if the
// player has just removed the friend from the list of friends.
void InviteService::OnTeamEnded() {
    if (!HasPaired()) return;
    const std::int32_t partner = team.Get().partner.profile.user;
    team.Set({});
    if (app.Get<GSubjects>().relation.lastRemovedFriend != partner)
        ToastPlayer(app, "好友离开了小队……");
}

void InviteService::InviteQuit() {
    if (!HasPaired()) return;
    EndTeam();
    team.Set({});
}

bool InviteService::IsBattleWithFriend() const {
    const MatchStruct& battle = app.Get<MatchData>().info;
    const std::int32_t partner = team.Get().partner.profile.user;
    return partner == battle.userIdP1 || partner == battle.userIdP2;
}

void InviteService::QuitBattle() {
    if (IsBattleWithFriend()) InviteQuit();
}

// If the companion who has left is the friend from the team, ends the team at once, so that the
// friend can join another one. The player is told after the battle.
void InviteService::OnCompanionQuit() {
    if (IsBattleWithFriend()) EndTeam();
}

void InviteService::EndTeam() {
    endedTeam = GetInviteId();
    api.InviteQuit(team.Get().isP1, endedTeam);
}

void InviteService::OnHomeSceneReady() {
    if (std::exchange(isNewSession, false)) api.SendInBackground<InviteClearRequest>();
    app.loop.Run(app.Get<MatchmakingService>(), PollTeam());
}

void InviteService::HandleNotice(const Notice& notice) {
    const auto is = [&](const char* key) { return notice.key == key; };
    // accountChanged is also emitted after the player's connection was interrupted. Notices about
    // the team may have been lost in that time.
    if (notice.key.starts_with("invite") || is(NoticeKey::accountChanged)) ReloadTeamSoon();
    if (is(NoticeKey::invite))
        OfferInvitation(
            {notice.fromUserId, notice.fromName, notice.data, PlayModeOf(notice.extension)});
    if (is(NoticeKey::inviteBusy)) ToastPlayer(app, "好友正在战斗，打完就会看到你的邀请。");
    if (is(NoticeKey::inviteTaken)) ToastPlayer(app, "好友在别的小队里，离开后才能和你组队。");
    if (is(NoticeKey::inviteAccept) && app.Get<Scenes>().IsHome())
        (void)api.InviteApproved(notice.data);
    const bool isSnowballs = is(NoticeKey::inviteStartSnowBallBattle);
    // Ignore the friend if the player has left the team, but the game server does not know it yet.
    if ((isSnowballs || is(NoticeKey::inviteStartBattle)) && notice.extension != endedTeam)
        OnFriendStartedBattle(notice.data, isSnowballs);
    if (is(NoticeKey::inviteQuit)) endedTeam = notice.data;
}

// If the player is on the screen of the other game mode, a toast says which kind of battle the
// friend has chosen.
void InviteService::OnFriendStartedBattle(const std::string& ticket, bool isSnowballs) {
    auto* matchmaking = app.Find<MatchmakingService>();
    if (!matchmaking) return;
    if (isSnowballs != bool(matchmaking->snowballsButton))
        ToastPlayer(app, isSnowballs ? "好友开启了雪球大战！" : "好友开启了匹配！");
    matchmaking->OnInviteFriendStartBattle(ticket);
}

// Shows the invitation now, or after the battle if the player is in one. The friend is then told
// that they have to wait.
void InviteService::OfferInvitation(Invitation invitation) {
    if (!app.Get<Scenes>().IsHome()) api.SendInBackground<InviteBusyRequest>(invitation.userId);
    pendingInvitation.Set(std::move(invitation));
}
