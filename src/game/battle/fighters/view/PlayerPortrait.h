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

    // One of "greet", "stretch", "yawn", "lookout" and "cheer", as the machine has them.
    void PlayGesture(std::string_view gesture);

    DressedFigure& figure;
    bool hasDressed = false;
    enum class IdleMode { Still, AtHome, Waiting };  // what it does by itself, every few seconds
    IdleMode idleMode = IdleMode::Still;

private:
    WeakRef<Animator> animator;
    double blinkAt = 2, gestureAt;
    int gestures = 0;
};
