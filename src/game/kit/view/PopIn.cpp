#include "game/kit/view/PopIn.h"

#include "engine/core/Easing.h"

void PopIn(Rect& rect, double delay) {
    constexpr double seconds = 0.28;
    rect.scale = glm::vec2(0);
    rect.app.loop.Delay(rect, delay, [&rect] {
        Change<float>(
            rect.app.loop, rect, 0.5f, 1, seconds,
            [&rect](float scale) { rect.scale = glm::vec2(scale); }, {}, EaseBack);
    });
}
