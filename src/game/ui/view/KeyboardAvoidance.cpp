#include "game/ui/view/KeyboardAvoidance.h"

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/data/GSubjects.h"

KeyboardAvoidance::KeyboardAvoidance(App& app)
    : app(app), window(app.Get<Window>()), ui(app.Get<UiKit>()) {
    window.keyboardHeight.Watch(*this, [this](float pixels) {
        keyboardMovedAt = this->app.loop.clock.realTime;
        if (auto* subjects = this->app.Find<GSubjects>())
            subjects->keyboardHeight.OnNativeKeyboardChanged(pixels > 0, pixels,
                                                             ui.getiPhoneXBottom());
    });
    app.frameEnded.Listen(*this, [this] { UpdatePageLift(); });
}

float KeyboardAvoidance::GetRequiredPageLift(float keyboard) const {
    // When the keyboard opens, a screen has this many seconds to make room for it. After that, the
    // whole page is lifted.
    static constexpr double screenReactionTime = 0.1;
    const WeakRef<TextField>& field = app.Get<Canvas>().focusedField;
    if (keyboard <= 0 || !field || app.loop.clock.realTime < keyboardMovedAt + screenReactionTime)
        return 0;
    return std::max(0.0f, keyboard + ui.Dp(0.5f) - (field->rect.GetScreenBox().min.y - pageLift));
}

void KeyboardAvoidance::UpdatePageLift() {
    const float keyboard = window.keyboardHeight.Get();
    Rect* page = ui.GetCanvas();
    if (!page || (keyboard <= 0 && pageLift == 0)) return;
    const float targetLift = GetRequiredPageLift(keyboard);
    pageLift = MoveSmoothlyToward(pageLift, targetLift, speed, 0.1f, float(Clock::frameDuration));
    if (std::abs(pageLift - targetLift) < 0.5f) pageLift = targetLift, speed = 0;
    page->position.y = pageLift;
}
