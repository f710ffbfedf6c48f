#include "engine/screen/3d/AdaptiveQuality.h"

#include <algorithm>
#include <chrono>

AdaptiveQuality::AdaptiveQuality(Object& object) : Component(object), stage(*object.Find<Stage>()) {
    stage.drawing.Listen(*this, [this](glm::ivec2) {
        const auto now = std::chrono::steady_clock::now().time_since_epoch();
        Count(std::chrono::duration<double>(now).count());
    });
}

void AdaptiveQuality::Count(double now) {
    constexpr int enough = 60, leastASecond = 54;
    // Seconds. A frame that takes longer, as when a room opens, counts as this much: a single late
    // frame does not mean that the device is slow.
    constexpr double most = 0.05;
    // Seconds. Longer intervals are ignored, because a covered window may be drawn only once per
    // second.
    constexpr double unseen = 0.5;
    const double passed = now - std::exchange(last, now);
    if (passed > unseen) return;
    sum += std::min(passed, most);
    if (++count < enough) return;
    using enum Stage::AntiAliasing;
    if (sum > double(enough) / leastASecond)
        stage.antiAliasing = stage.antiAliasing == Multisample ? PostProcess : Off;
    count = 0;
    sum = 0;
}
