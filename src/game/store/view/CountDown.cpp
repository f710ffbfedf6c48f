#include "game/store/view/CountDown.h"

#include <cstdio>

#include "engine/core/WallClock.h"
#include "game/data/GameDay.h"

static constexpr Color red{0.78f, 0.27f, 0.32f, 1};  // dark enough to be readable on white

static std::string FormatTimeLeft(std::int64_t secondsLeft) {
    const std::int64_t left = std::max<std::int64_t>(secondsLeft, 0);
    char days[32] = "", clock[16];
    if (left >= secondsPerDay)
        std::snprintf(days, sizeof days, "%02d 天 ", int(left / secondsPerDay));
    std::snprintf(clock, sizeof clock, "%02d:%02d:%02d", int(left % secondsPerDay / 3600),
                  int(left % 3600 / 60), int(left % 60));
    return "限时 " + std::string(days) + clock;
}

CountDown::CountDown(Object& object, std::int64_t endTime)
    : Component(object), endTime(endTime), text(*object.Find<Label>()) {
    text.style.color = red;
    Update();
}

void CountDown::Update() {
    if (app.loop.clock.IsEveryFifthFrame() || text.text.empty())
        text.text = FormatTimeLeft(endTime - app.Get<WallClock>().Now());
}
