#pragma once
#include "game/battle/fighters/view/DressedFigure.h"

// A player as menus show them: on the home and equipment screens, in the avatar editor and on the
// pages of others.
class PlayerPortrait final : public Component {
public:
    explicit PlayerPortrait(Object& object);

    void Update() override;  // it blinks now and then

    // Keeps the looks in which it was shown first; to change them, clear `hasDressed`. A portrait
    // whose object is called FriendPortrait waits for others to switch it on.
    void Show(const StructUser& user);

    DressedFigure& figure;
    bool hasDressed = false;

private:
    double blinkAt = 2;
};
