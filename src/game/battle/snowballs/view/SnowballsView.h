#pragma once
#include "game/ui/view/UiKit.h"

class Fighters;

// The user interface of a snowball fight: instructions and the countdown. At the end it requests
// the winner's reward.
class SnowballsView final : public Component {
public:
    explicit SnowballsView(Object& object);  // `object` must start in the screen's top left corner
    void Start() override;

private:
    Task<> ShowCountdown();
    void ShowCountdownDigit(int digitValue);
    void HideInstructions();
    void OnFightEnds(bool hasWon);

    UiKit& ui;
    Fighters& fighters;
    Rect& instructions;
    Rect& countdownDigit;
};
