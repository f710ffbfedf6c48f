#pragma once
#include "game/kit/view/UiKit.h"

// The ways to friends and likes, side by side. A red dot tells of a like that the player has not
// seen yet.
class FriendTiles final : public Component {
public:
    explicit FriendTiles(Object& object);  // a rectangle of 43 by 11 units
    void Start() override;

private:
    Task<> CheckBadge();

    Rect* badge = nullptr;
};
