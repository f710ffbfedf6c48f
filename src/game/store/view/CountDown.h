#pragma once
#include "game/ui/view/UiKit.h"

// Shows in the label of the same object how long an offer is still available: "限时 01:02:03". If
// more than a day is left, the number of days is added.
class CountDown : public Component {
public:
    CountDown(Object& object, std::int64_t endTime);
    void Update() override;

    std::int64_t endTime;  // end of the offer, in Unix seconds

private:
    Label& text;
};
