#pragma once
#include "game/ui/view/UiKit.h"

// Tiles on the messages page. A tap on them opens the list of friends or the list of likes. A red
// dot marks a like that the player has not seen yet.
class FriendTiles final : public Component {
public:
    explicit FriendTiles(Object& object);  // needs a rectangle of 43 by 11 layout units
    void Start() override;

private:
    Task<> CheckBadge();

    Rect* badge = nullptr;
};
