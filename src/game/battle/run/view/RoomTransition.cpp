#include "game/battle/run/view/RoomTransition.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"

// Must be shorter than `transitionSeconds` in TransferNet.cpp: when the next room is built, the old
// one must be hidden.
static constexpr double fadeOutSeconds = 0.45;
static constexpr double fadeInSeconds = 0.35;

RoomTransition::RoomTransition(Object& object)
    : Component(object), rect(GetOrAddRect(object)), sky(rect.Add<Image>()) {
    rect.acceptsTouches = false;
    rect.SetVisible(false);
}

void RoomTransition::FadeOut() {
    const Atmosphere& atmosphere = app.Get<Stage>().atmosphere;
    sky.color = Color((atmosphere.skyBottomColour + atmosphere.skyTopColour) * 0.5f, 0);
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).SetVisible(true);
    Fade(1, fadeOutSeconds);
}

void RoomTransition::FadeIn() { Fade(0, fadeInSeconds); }

void RoomTransition::Fade(float target, double seconds) {
    app.loop.Stop(fadeTween);
    fadeTween = AnimateValue<float>(
        app.loop, *this, sky.color.a, target, seconds, [this](float now) { sky.color.a = now; },
        [this] { rect.SetVisible(sky.color.a > 0); }, EaseInOut);
}
