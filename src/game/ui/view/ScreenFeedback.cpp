#include "game/ui/view/ScreenFeedback.h"

#include "engine/core/Easing.h"
#include "engine/screen/InputEvents.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/ui/Scenes.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/PlaySFX.h"

// During a fight, Alert shows a toast instead of a dialog, and touches do not close toasts: players
// touch the screen to fight, not because they have read the text.
static bool IsFighting(const App& app) {
    const auto* scenes = app.Find<Scenes>();
    return scenes && scenes->IsCurrent("BattleScene");
}

// Returns whether the player sees the fight, without a dialog or screen above it.
static bool IsFightVisible(const App& app) {
    // Touch layer of the fight's own buttons. Dialogs and screens add higher layers.
    constexpr int first = 100;
    return IsFighting(app) && app.Get<Touch>().GetCurrIndex() <= first;
}

namespace {

// Fades a toast in and out. It is visible for two seconds. A touch closes it earlier, except during
// a fight.
class ToastLifetime : public Component {
public:
    explicit ToastLifetime(Object& object) : Component(object), toast(GetOrAddRect(object)) {
        app.Get<Window>().fingerTouched.Listen(*this, [this](const FingerEvent& finger) {
            wasTouched |= finger.phase == FingerEvent::Down && !IsFighting(app);
        });
        app.loop.Run(*this, ShowAndRemoveToast());
    }

private:
    Loop::Wait Fade(float from, float to) {
        AnimateValue<float>(app.loop, *this, from, to, 0.2,
                            [this](float now) { toast.alpha = now; });
        return Seconds(app.loop, 0.2);
    }

    Task<> ShowAndRemoveToast() {
        co_await Fade(0, 1);
        co_await Seconds(app.loop, 0.8);
        const double closeTime = app.loop.clock.time + 1.2;
        co_await Until(
            app.loop, [this, closeTime] { return wasTouched || app.loop.clock.time >= closeTime; });
        co_await Fade(1, 0);
        toast.parent->object.Destroy();
    }

    Rect& toast;
    bool wasTouched = false;
};

}  // namespace

void ScreenFeedback::Toast(std::string_view content) {
    auto& ui = app.Get<UiKit>();
    if (!ui.GetCanvas()) return;
    PlaySFX(app, "toast");
    // Remove the previous toast. It would be visible through the new one or beside it.
    HideToast();
    toastContainer = app.root.AddChild("toasts").Add<Rect>();
    toastContainer->acceptsTouches = false;
    Rect& toast = toastContainer->AddChild("Toast");
    toast.alpha = 0;
    const bool isOverFight = IsFightVisible(app);
    Rect& text = toast.AddChild("text");
    auto& label = text.Add<Label>(std::string(content),
                                  ui.Font(15, UiKit::white, Align::Centre, isOverFight));
    // In a fight, the toast is flat and slightly transparent: it hides the damage numbers behind
    // it, but the fighters remain visible.
    const Color back =
        isOverFight ? Color(0.2f, 0.18f, 0.3f, 0.78f) : UiKit::title * Color(1, 1, 1, 0.94f);
    toast.Add<Image>("corner", back).ninePatchCornerSize = ui.Dp(1.5f);
    // Margin around the text, in layout units.
    const glm::vec2 margin = isOverFight ? glm::vec2(1.5f, 0.25f) : glm::vec2(2, 1);

    // Distance from the top, in layout units. In a fight, the toast is below the counters and the
    // names of bosses.
    const float top = isOverFight ? 19.75f : 1;
    glm::vec2 size(label.GetTextSize().x, ui.Dp(3));
    if (size.x > ui.Dp(38)) size = {ui.Dp(38), label.GetTextSize(ui.Dp(38)).y};
    const glm::vec2 toastSize = size + glm::vec2(ui.Dp(2 * margin.x), ui.Dp(2 * margin.y));
    toast.setTransform(toastSize.x, toastSize.y, (ui.screenWidth - toastSize.x) / 2,
                       ui.Dp(top) + ui.getiPhoneXTop());
    text.setTransform(size.x, size.y, ui.Dp(margin.x), ui.Dp(margin.y));
    toast.object.Add<ToastLifetime>();
}

void ScreenFeedback::HideToast() {
    if (toastContainer) toastContainer->object.Destroy();
}

void ScreenFeedback::Alert(std::string_view text) {
    if (!app.Get<UiKit>().GetCanvas()) return;
    if (IsFighting(app)) return Toast(text);
    ShowAlert(app, std::string(text));
}

void ScreenFeedback::ShowLoading(std::string_view text) { ::ShowLoading(app, std::string(text)); }
void ScreenFeedback::HideLoading() { ::HideLoading(app); }
