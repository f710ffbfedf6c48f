#include "engine/screen/3d/AdaptiveQuality.h"

#include <algorithm>
#include <chrono>

#include "engine/screen/Window.h"

AdaptiveQuality::AdaptiveQuality(Object& object) : Component(object), stage(*object.Find<Stage>()) {
    stage.beforeDrawing.Listen(*this, [this](glm::ivec2) {
        const auto now = std::chrono::steady_clock::now().time_since_epoch();
        CountFrame(std::chrono::duration<double>(now).count());
    });
}

void AdaptiveQuality::CountFrame(double now) {
    constexpr int framesPerCheck = 60, minFramesPerSecond = 54;
    // Seconds. A frame that takes longer, as when a room opens, counts as this much: a single late
    // frame does not mean that the device is slow.
    constexpr double maxFrameSeconds = 0.05;
    // Frames that are more than this many seconds apart are not measured, because a covered window
    // may be drawn only once per second.
    constexpr double ignoredInterval = 0.5;
    const double elapsed = now - std::exchange(lastFrameTime, now);
    if (elapsed > ignoredInterval) return;
    totalFrameSeconds += std::min(elapsed, maxFrameSeconds);
    // A slow device gets its result before it has drawn all of these frames.
    const bool isTooSlow = totalFrameSeconds > double(framesPerCheck) / minFramesPerSecond;
    if (++measuredFrameCount < framesPerCheck && !isTooSlow) return;
    using enum Stage::AntiAliasing;
    // Phones always have a graphics chip, for which PostProcess is little work.
    const bool isPhone = app.Get<Window>().HasScreenKeyboard();
    if (isTooSlow)
        stage.antiAliasing = stage.antiAliasing == Multisample || isPhone ? PostProcess : Off;
    measuredFrameCount = 0;
    totalFrameSeconds = 0;
}
