#include "game/battle/run/stories/view/StoryScreen.h"

#include "engine/core/Easing.h"

StoryScreen::StoryScreen(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).Add<Image>("", Color(0, 0, 0, 1));
    rect.acceptsTouches = false;
    rect.SetVisible(false);
}

void StoryScreen::Show(double seconds) {
    rect.alpha = 0;
    rect.SetVisible(true);
    Fade(1, seconds);
}

void StoryScreen::Hide(double seconds) { Fade(0, seconds); }

void StoryScreen::Fade(float alpha, double seconds) {
    app.loop.Stop(fadeTween);
    fadeTween = AnimateValue<float>(
        app.loop, *this, rect.alpha, alpha, seconds, [this](float now) { rect.alpha = now; },
        [this] { rect.SetVisible(rect.alpha > 0); });
}
