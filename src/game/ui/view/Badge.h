#pragma once
#include "game/ui/view/UiKit.h"

// A red badge with a number at the corner of a button. It is hidden while the number is 0.
class Badge : public Component {
public:
    explicit Badge(Object& object);

    void Set(int number);  // shows this number; 0 hides the badge

private:
    void ShowBadgeNumber();

    Rect& rect;
    Label* badgeNumber;
    int numberReal = 0;  // the number on the badge; larger numbers are shown as 99
    Loop::TweenId scaleTween = 0;
};
