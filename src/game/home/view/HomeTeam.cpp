#include "game/home/view/HomeTeam.h"

#include "engine/screen/canvas/Markup.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/data/Progress.h"
#include "game/home/view/MainScene.h"
#include "game/match/MatchmakingService.h"
#include "game/match/view/AlertFriendsVsInvite.h"
#include "game/match/view/TeamParts.h"
#include "game/platform/Mini.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/LoadingScreen.h"
#include "game/ui/view/Notification.h"
#include "game/ui/view/OneClick.h"

HomeTeam::HomeTeam(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      inviteService(app.Get<InviteService>()),
      page(GetOrAddRect(object)),
      invite(page.AddChild("invite")),
      inviteOS(page.AddChild("inviteOS")) {
    AddInviteButton();
    Rect& quit = page.AddChild("inviteQuit");
    quit.setTransform(ui.Dp(8), ui.Dp(4), ui.Dp(37) + ui.xPad(), ui.Dp(19));
    ui.Button(quit, "离开", ButtonType::White, 13);
    AddLeaveTeamButton(quit);
    ShowFriendStatus(page.AddChild("friendStatus")
                         .setTransform(ui.Dp(9), ui.Dp(4), ui.Dp(26) + ui.xPad(), ui.Dp(20)));
}

void HomeTeam::AddInviteButton() {
    const float x = ui.xPad(), y = page.size.y - ui.Dp(38);
    invite.setTransform(ui.Dp(6), ui.Dp(6), ui.Dp(34) + x, y).Add<Image>("invite");
    OnTap(invite, [this] {
        if (app.Get<Mini>().IsLiveMode())
            ShowAlert(app, "直播模式暂不支持组队……");
        else if (!app.Get<ImClient>().HasLogin())  // it receives the answers to invitations
            ToastPlayer(app, "服务器还没准备好，再等一等……");
        else
            AlertInviteAndFriendsLoadAsync(app, FriendsVsType::FriendsAndInvite);
    });
    inviteOS.setTransform(ui.Dp(7), ui.Dp(5), ui.Dp(33.5f) + x, y - ui.Dp(6)).acceptsTouches =
        false;
    inviteOS.Add<Image>("inviteOS");
    inviteOS.AddChild("inviteOSText")
        .Place(7, 4, 0, 0)
        .Add<Label>("<size=170%><sprite name=\"moon\"></size>",
                    ui.Font(13, UiKit::black, Align::Centre));
}

void HomeTeam::Start() {
    inviteService.pairedUser.Watch(*this, [this](const auto&) { ShowOrHideCompanion(); });
    app.Get<MatchmakingService>().buttonState.Watch(*this, [this](MatchButtonState state) {
        ShowOrHideCompanion();
        auto& isle = app.Get<MainScene>().isle;
        state == MatchButtonState::Uncancellable
            ? isle.PlayCompanionFoundEffect()
            : isle.ShowCompanionSearchEffect(state == MatchButtonState::Matching);
    });
    app.loop.Run(*this, ShowInvitationsAfterLoading());
    app.Get<Mini>().teamInviteReceived.Listen(*this, [this](const auto& link) {
        if (!link.Invitor || !link.RoomId) return;
        const bool isSnowballs = link.Mode == "friendsVs";
        inviteService.InviteAccept({ParsePlayerOrGuildId(*link.Invitor), "", *link.RoomId,
                                    isSnowballs ? TeamPlayMode::SNOWBALL : TeamPlayMode::PVE});
    });
}

void HomeTeam::ShowOrHideCompanion() {
    const auto& friendUser = inviteService.pairedUser.Get();
    invite.SetVisible(!friendUser);
    inviteOS.SetVisible(!friendUser && GetMyLevel(app) >= 2);
    auto& isle = app.Get<MainScene>().isle;
    if (friendUser)
        isle.ShowCompanion(*friendUser, false);
    else
        isle.HideCompanion(false);
}

// After some battles, a screen for the next one opens below the loading screen. It would cover an
// invitation that was shown before.
Task<> HomeTeam::ShowInvitationsAfterLoading() {
    co_await Until(app.loop, [this] {
        return &LoadingScreen::GetTopCanvas(app) == app.Get<UiKit>().GetCanvas();
    });
    inviteService.pendingInvitation.Watch(
        *this, [this](const auto& invitation) { ShowInvitation(invitation); });
}

void HomeTeam::ShowInvitation(const std::optional<Invitation>& invitation) {
    if (inviteBanner) inviteBanner->object.Destroy();
    if (!invitation) return;
    inviteBanner = Open<Notification>(app, "Notification");
    const bool isSnowballs = invitation->mode == TeamPlayMode::SNOWBALL;
    inviteBanner->Image = "friends";
    inviteBanner->Title = invitation->name;
    inviteBanner->Description = isSnowballs ? "想和你打雪球！" : "想和你组队！";
    inviteBanner->ButtonText = "加入";
    inviteBanner->seconds = 10;
    inviteBanner->ButtonAction = [this, invitationToAccept = *invitation] {
        inviteService.InviteAccept(invitationToAccept);
    };
    inviteBanner->onNotificationIgnored = [this] {
        inviteBanner = {};  // otherwise, the next line would close the banner without animation
        inviteService.pendingInvitation.Set({});
    };
}
