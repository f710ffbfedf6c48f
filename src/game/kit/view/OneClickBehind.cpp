#include "game/kit/view/OneClickBehind.h"

void OneClickBehind(Rect& rect, TouchHandler action) {
    static constexpr double pause = 0.5;  // slow fingers, too
    const Clock& clock = rect.app.loop.clock;
    rect.onClick = [&clock, action, from = clock.real + pause](const TouchEvent& touch) {
        if (clock.real >= from) action(touch);
    };
}
