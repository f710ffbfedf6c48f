#include "game/kit/view/OneClick.h"

void OneClickRx(Rect& rect, TouchHandler action) {
    static constexpr double pause = 0.3;
    const auto next = std::make_shared<double>(0);  // when a click counts again
    rect.onClick = [next, action, &clock = rect.app.loop.clock](const TouchEvent& touch) {
        if (clock.real < *next) return;
        *next = clock.real + pause;
        action(touch);
    };
}
