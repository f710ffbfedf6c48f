#include "game/battle/run/view/RoomVeil.h"

#include "engine/core/Easing.h"
#include "engine/screen/stage/Stage.h"

static constexpr double closeSeconds = 0.45;  // the next room comes half a second after the start
static constexpr double openSeconds = 0.35;

RoomVeil::RoomVeil(Object& object)
    : Component(object), rect(RectOf(object)), sky(rect.Add<Image>()) {
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    rect.takesTouch = false;
    rect.Show(false);
}

void RoomVeil::Close() {
    const Mood& mood = app.Get<Stage>().mood;
    sky.color = Color((mood.skyLow + mood.skyHigh) * 0.5f, 0);
    rect.Show(true);
    Fade(1, closeSeconds);
}

void RoomVeil::Open() { Fade(0, openSeconds); }

void RoomVeil::Fade(float target, double seconds) {
    app.loop.Stop(fading);
    fading = Change<float>(
        app.loop, *this, sky.color.a, target, seconds, [this](float now) { sky.color.a = now; },
        [this] { rect.Show(sky.color.a > 0); }, EaseInOut);
}
