#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/UiKit.h"

// What the signed-in player can do about another: like them, or like them back, which makes them
// friends; then write to them, and star them.
class ProfileFriendButtons : public Component {
public:
    ProfileFriendButtons(Object& object, int userId, std::string name, bool starred);

private:
    void SetUI(RelationshipType type);
    void PressPrimary();
    Task<> Like();
    void ActionSheetToDislike();
    Task<> Dislike();
    void AskToStar();
    void ShowStar();
    Task<> StarFriend(bool willStar);

    const UiKit& ui;
    const int userId;
    const std::string name;
    bool starred;
    Rect &primary, &secondary;
    Label &textPrimary, &textSecondary;
    RelationshipType type{};
};
