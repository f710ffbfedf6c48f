#include "game/kit/view/OneClick.h"

#include "game/kit/view/PlaySFX.h"

void OneClickRx(Rect& rect, TouchHandler action) {
    static constexpr double pause = 0.3;
    const auto next = std::make_shared<double>(0);  // when a click counts again
    rect.onClick = [next, action, &clock = rect.app.loop.clock](const TouchEvent& touch) {
        if (clock.real < *next) return;
        *next = clock.real + pause;
        action(touch);
    };
}

void OnTap(Rect& rect, TouchHandler action) {
    OneClickRx(rect, [&app = rect.app, action = std::move(action)](const TouchEvent& touch) {
        PlaySFX(app, "tap");
        action(touch);
    });
}

void OneClickBehind(Rect& rect, TouchHandler action) {
    static constexpr double pause = 0.5;  // slow fingers, too
    const Clock& clock = rect.app.loop.clock;
    rect.onClick = [&clock, action, from = clock.real + pause](const TouchEvent& touch) {
        if (clock.real >= from) action(touch);
    };
}
