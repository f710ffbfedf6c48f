#pragma once
#include "game/match/InviteService.h"
#include "game/ui/view/UiKit.h"

class Notification;

// Who plays with the player: the way to invite a friend, and the friend beside the player on the
// isle, with what they are doing and a way to part.
class HomeTeam : public Component {
public:
    explicit HomeTeam(Object& object);
    void Start() override;

private:
    void AddInvite();
    void ShowFriend();
    void ShowInvitation(const std::optional<Invitation>& invitation);

    const UiKit& ui;
    InviteService& invites;
    Rect& page;
    Rect &invite, &inviteOS;
    WeakRef<Notification> banner;
};
