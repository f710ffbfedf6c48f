#pragma once
#include "game/match/InviteService.h"
#include "game/ui/view/UiKit.h"

class Notification;

// The part of the home screen that shows the player's team. Without a team it has a button to
// invite a friend. With a team it shows the friend on the isle, whether they can play, and a button
// to leave.
class HomeTeam : public Component {
public:
    explicit HomeTeam(Object& object);
    void Start() override;

private:
    void AddInviteButton();
    void ShowOrHideCompanion();
    Task<> ShowInvitationsAfterLoading();
    void ShowInvitation(const std::optional<Invitation>& invitation);

    const UiKit& ui;
    InviteService& inviteService;
    Rect& page;
    Rect& invite;
    Rect& inviteOS;  // bubble that promises moon dust for inviting others to the game
    WeakRef<Notification> inviteBanner;
};
