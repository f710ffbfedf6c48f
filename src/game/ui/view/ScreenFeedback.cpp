#include "game/ui/view/ScreenFeedback.h"

#include "engine/core/Easing.h"
#include "game/ui/Scenes.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/PlaySFX.h"

// There nothing more than a toast covers the screen, and fingers never rest.
static bool IsFighting(const App& app) {
    const auto* scenes = app.Find<Scenes>();
    return scenes && scenes->IsCurrent("BattleScene");
}

// Nothing lies over the fight but its own buttons, which have the first layer.
static bool IsFightVisible(const App& app) {
    constexpr int first = 100;
    return IsFighting(app) && app.Get<Touch>().GetCurrIndex() <= first;
}

namespace {

// It stays for two seconds. Who touches the screen has read it and goes on, perhaps to another
// page: then it leaves as soon as it can have been read.
class ToastLifetime : public Component {
public:
    explicit ToastLifetime(Object& object) : Component(object), toast(GetOrAddRect(object)) {
        app.Get<Window>().touched.Listen(*this, [this](const FingerEvent& finger) {
            wasTouched |= finger.phase == FingerEvent::Down && !IsFighting(app);
        });
        app.loop.Run(*this, ComeAndGo());
    }

private:
    Loop::Wait Fade(float from, float to) {
        Change<float>(app.loop, *this, from, to, 0.2, [this](float now) { toast.alpha = now; });
        return Seconds(app.loop, 0.2);
    }

    Task<> ComeAndGo() {
        co_await Fade(0, 1);
        co_await Seconds(app.loop, 0.8);
        const double latest = app.loop.clock.time + 1.2;
        co_await Until(app.loop,
                       [this, latest] { return wasTouched || app.loop.clock.time >= latest; });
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
    // The one before would shine through, or look out at the sides.
    HideToast();
    toasts = app.root.AddChild("toasts").Add<Rect>();
    toasts->takesTouch = false;
    Rect& toast = toasts->AddChild("Toast");
    toast.alpha = 0;
    const bool isOverFight = IsFightVisible(app);
    Rect& text = toast.AddChild("text");
    auto& label = text.Add<Label>(std::string(content),
                                  ui.Font(15, UiKit::white, Align::Centre, isOverFight));
    // Over a fight a slim band: numbers sink behind it, and fighters are still made out.
    const Color back =
        isOverFight ? Color(0.2f, 0.18f, 0.3f, 0.78f) : UiKit::title * Color(1, 1, 1, 0.94f);
    toast.Add<Image>("corner", back).corner = ui.Dp(1.5f);
    const glm::vec2 margin = isOverFight ? glm::vec2(1.5f, 0.25f) : glm::vec2(2, 1);  // units

    const float top =
        isOverFight ? 19.75f : 1;  // units: below the counters and the names of bosses
    glm::vec2 size(label.Preferred().x, ui.Dp(3));
    if (size.x > ui.Dp(38)) size = {ui.Dp(38), label.Preferred(ui.Dp(38)).y};
    const glm::vec2 whole = size + glm::vec2(ui.Dp(2 * margin.x), ui.Dp(2 * margin.y));
    toast.setTransform(whole.x, whole.y, (ui.screenWidth - whole.x) / 2,
                       ui.Dp(top) + ui.getiPhoneXTop());
    text.setTransform(size.x, size.y, ui.Dp(margin.x), ui.Dp(margin.y));
    toast.object.Add<ToastLifetime>();
}

void ScreenFeedback::HideToast() {
    if (toasts) toasts->object.Destroy();
}

void ScreenFeedback::Alert(std::string_view text) {
    if (!app.Get<UiKit>().GetCanvas()) return;
    if (IsFighting(app)) return Toast(text);
    ShowAlert(app, std::string(text));
}

void ScreenFeedback::ShowLoading(std::string_view text) { ::ShowLoading(app, std::string(text)); }
void ScreenFeedback::HideLoading() { ::HideLoading(app); }
