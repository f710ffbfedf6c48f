#pragma once
#include "game/kit/view/UiKit.h"

class Fighters;
class SnowBallMap;

// What lies over a snowball fight: how to play it, and three, two, one. Once it is over, the winner
// gets moon dust.
class SnowballsView final : public Component {
public:
    explicit SnowballsView(Object& object);  // a rectangle that covers the screen
    void Start() override;

private:
    Task<> CountDown();
    void ShowOne(int count);
    void HideGuide();
    void End(bool isMeWin);

    UiKit& ui;
    Fighters& fighters;
    Rect& guide;
    Rect& digit;
};
