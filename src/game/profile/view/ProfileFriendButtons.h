#pragma once
#include "game/data/Relationship.h"
#include "game/ui/view/UiKit.h"

// The buttons on another player's profile: to like them or, if they are friends, to chat with them
// and to star them.
class ProfileFriendButtons : public Component {
public:
    ProfileFriendButtons(Object& object, int userId, std::string friendName, bool starred);

private:
    void SetUI(RelationshipType type);  // updates the buttons for this relationship
    void OnPrimaryButtonTapped();
    Task<> Like();
    void ActionSheetToDislike();
    Task<> Dislike();  // takes the like back
    void ShowStarDialog();
    void UpdateStarButton();
    Task<> StarFriend(bool willStar);

    const UiKit& ui;
    const int userId;
    const std::string friendName;
    bool starred;  // the player has marked this friend with a star
    Rect &primaryButton, &secondaryButton;
    Label &primaryButtonText, &secondaryButtonText;
    RelationshipType relationship{};
};
