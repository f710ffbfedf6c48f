#pragma once
#include "game/ui/view/UiKit.h"

// A red badge with a number at the corner of a button. It is hidden while the number is 0.
class Badge : public Component {
public:
    explicit Badge(Object& object);

    void Set(int number);

private:
    void ShowBadgeNumber();

    Rect& rect;
    Label* badgeNumber;
    int numberReal = 0;  // at most 99
    Loop::TweenId scaleTween = 0;
};
