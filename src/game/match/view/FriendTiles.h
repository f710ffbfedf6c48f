#pragma once
#include "game/ui/view/UiKit.h"

// Tiles on the messages page. They open the lists of friends, of players whom the player likes, and
// of players who like the player. A red dot on the last one marks a like that the player has not
// seen yet.
class FriendTiles final : public Component {
public:
    explicit FriendTiles(Object& object);  // needs a rectangle of 43 by 11 layout units
    void Start() override;

private:
    Task<> CheckBadge();

    Rect* badge = nullptr;
};
