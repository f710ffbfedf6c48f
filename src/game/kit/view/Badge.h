#pragma once
#include "game/kit/view/UiKit.h"

enum class BadgeType { STORE, MESSAGE, PROFILE };

// The red dot with a number on a button. It is there while there is something to count: of the
// store, its free chests; else whatever it is told.
class Badge : public Component {
public:
    explicit Badge(Object& object, BadgeType type = BadgeType::MESSAGE);

    void Set(int number);

private:
    void Pop();

    Rect& rect;
    Label* badgeNumber;
    int numberReal = 0;
    Loop::TweenId squash = 0;
};
