#pragma once
#include "game/kit/view/UiKit.h"

// The little pictures beside what a season card brings, one a line. It finds its own place in the
// card's alert.
class AlertSeasonCard : public Component {
public:
    explicit AlertSeasonCard(Object& object);
};
