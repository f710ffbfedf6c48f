#pragma once
#include "game/ui/view/UiKit.h"

// The red dot with a number on a button, while there is something to count.
class Badge : public Component {
public:
    explicit Badge(Object& object);

    void Set(int number);

private:
    void Pop();

    Rect& rect;
    Label* badgeNumber;
    int numberReal = 0;
    Loop::TweenId squash = 0;
};
