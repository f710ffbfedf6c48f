#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/UiKit.h"

// The buttons on another player's profile: to like them or, if they are friends, to chat with them
// and to star them.
class ProfileFriendButtons : public Component {
public:
    ProfileFriendButtons(Object& object, int userId, std::string name, bool starred);

private:
    void SetUI(RelationshipType type);
    void OnPrimaryButtonTapped();
    Task<> Like();
    void ActionSheetToDislike();
    Task<> Dislike();
    void ShowStarDialog();
    void ShowStar();
    Task<> StarFriend(bool willStar);

    const UiKit& ui;
    const int userId;
    const std::string name;
    bool starred;
    Rect &primaryButton, &secondaryButton;
    Label &primaryButtonText, &secondaryButtonText;
    RelationshipType relationship{};
};
