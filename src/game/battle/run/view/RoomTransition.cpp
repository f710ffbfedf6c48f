#include "game/battle/run/view/RoomTransition.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"

// Must be less than 0.5 seconds: then the next room is built, which must not be visible.
static constexpr double closeSeconds = 0.45;
static constexpr double openSeconds = 0.35;

RoomTransition::RoomTransition(Object& object)
    : Component(object), rect(GetOrAddRect(object)), sky(rect.Add<Image>()) {
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    rect.takesTouch = false;
    rect.Show(false);
}

void RoomTransition::FadeOut() {
    const Atmosphere& mood = app.Get<Stage>().atmosphere;
    sky.color = Color((mood.skyLow + mood.skyHigh) * 0.5f, 0);
    rect.Show(true);
    Fade(1, closeSeconds);
}

void RoomTransition::FadeIn() { Fade(0, openSeconds); }

void RoomTransition::Fade(float target, double seconds) {
    app.loop.Stop(fadeTween);
    fadeTween = Change<float>(
        app.loop, *this, sky.color.a, target, seconds, [this](float now) { sky.color.a = now; },
        [this] { rect.Show(sky.color.a > 0); }, EaseInOut);
}
