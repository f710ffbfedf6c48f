#include "game/match/InviteService.h"

#include <charconv>

#include "game/account/requests/InviteRequests.h"
#include "game/chat/AdminMessage.h"
#include "game/match/MatchmakingService.h"
#include "game/match/NoticeListener.h"

static const std::string noTeam = "0";

InviteService::InviteService(App& app) : app(app), data(app.Get<Data>()), api(app.Get<Api>()) {
    app.Get<NoticeListener>().heard.Listen(*this, [this](const Notice& notice) { Hear(notice); });
    api.loggingOut.Listen(*this, [this] {
        InviteQuit();
        invited.Set({});
    });
}

// --- the one who invites

void InviteService::InviteCreate(std::int32_t toUserId, TeamPlayMode playMode) {
    if (HasPaired()) return ToastPlayer(app, "你已经在一个小队中了！");
    app.loop.Run(*this, Create(toUserId, playMode));
}

Task<> InviteService::Create(std::int32_t toUserId, TeamPlayMode playMode) {
    Task<Outcome<InviteCreateModel>> asked = api.InviteCreate(false);
    const Outcome<InviteCreateModel> made = co_await asked;
    if (!made) co_return;
    inviteId = std::to_string(made.data.id);
    const SendCustomMessageRequest card{"invite", inviteId, std::to_string(int(playMode)),
                                        toUserId};
    const Outcome<> sent = co_await api.PostAsync(card);
    if (!sent) ToastPlayer(app, "组队遇到了一些问题……");
}

// The friend has accepted. Who fights meanwhile hears of it at home.
Task<> InviteService::OnInviteApproved() {
    isApprovalDue = !app.Find<MatchmakingService>();
    if (isApprovalDue) co_return;
    const std::weak_ptr<StructUser> player = data.me;
    Task<Outcome<std::shared_ptr<StructUser>>> asked = api.InviteApproved(inviteId);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    if (!partner || !data.IsSignedIn(player)) co_return;
    ToastPlayer(app, "好友加入了小队！");
    Pair(partner.data, true);
}

// --- the one who is invited

void InviteService::InviteAccept(const Invitation& invitation) {
    invited.Set({});
    app.loop.Run(*this, Accept(invitation));
}

Task<> InviteService::Accept(Invitation invitation) {
    Task<Outcome<std::shared_ptr<StructUser>>> asked =
        api.InviteAccept(std::to_string(invitation.userId), invitation.inviteId);
    const Outcome<std::shared_ptr<StructUser>> partner = co_await asked;
    if (!partner) co_return;
    partner.data->userId = invitation.userId;
    inviteId = invitation.inviteId;
    Pair(partner.data, false);
    joined.Emit(invitation.mode);
}

// --- the team

void InviteService::Pair(std::shared_ptr<StructUser> user, bool amOwner) {
    isOwner = amOwner;
    friendStatus.Set(FriendStatus::Online);
    pairedUser.Set(std::move(user));
}

void InviteService::InviteQuit() {
    if (!HasPaired()) return;
    api.InviteQuit(isOwner, inviteId);
    isOwner = false;
    inviteId = noTeam;
    pairedUser.Set(nullptr);
}

void InviteService::OnInvitedFriendQuit(std::string_view id) {
    if (!HasPaired() || id != inviteId) return;
    InviteQuit();
    friendStatus.Set(FriendStatus::Nofriend);
    if (app.Find<MatchmakingService>()) ToastPlayer(app, "好友离开了小队……");
}

void InviteService::ComeHome() {
    if (isApprovalDue) app.loop.Run(*this, OnInviteApproved());
    if (HasPaired()) api.InviteReady(isOwner, inviteId);
}

void InviteService::Hear(const Notice& notice) {
    switch (GetAdminMessageType(notice.key)) {
        case IMMessageType::INVITE: {
            const auto mode = notice.extension == "2" ? TeamPlayMode::SNOWBALL : TeamPlayMode::PVE;
            return invited.Set(Invitation{notice.fromUserId, notice.fromName, notice.data, mode});
        }
        case IMMessageType::INVITEACCEPT:
            return app.loop.Run(*this, OnInviteApproved());
        case IMMessageType::INVITEQUIT:
            if (invited.Get() && invited.Get()->inviteId == notice.data) invited.Set({});
            return OnInvitedFriendQuit(notice.data);
        case IMMessageType::INVITEREADY:
            return friendStatus.Set(FriendStatus::Online);
        case IMMessageType::INVITESTARTSNOWBALLBATTLE:
            ToastPlayer(app, "好友开启了雪球大战！");
            [[fallthrough]];
        case IMMessageType::INVITESTARTBATTLE:
            if (auto* matchmaking = app.Find<MatchmakingService>(); matchmaking && HasPaired())
                matchmaking->OnInviteFriendStartBattle(notice.data);
            return;
        default:
            return;
    }
}
