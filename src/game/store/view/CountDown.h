#pragma once
#include "game/ui/view/UiKit.h"

// Has the label beside it tell how long an offer still stands: "限时 01:02:03", and the days before
// it when there are any.
class CountDown : public Component {
public:
    CountDown(Object& object, std::int64_t end);
    void Update() override;

    std::int64_t end;  // Unix seconds

private:
    Label& text;
};
