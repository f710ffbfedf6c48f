#include "game/ui/view/Loading.h"

#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/PlaySFX.h"

namespace {

// A rotating ring above a text, in the middle of its rectangle. It appears only if loading takes
// longer than a moment.
class Spinner : public Component {
public:
    Spinner(Object& object, const std::string& text, bool isFullScreen);
    void Update() override;

private:
    const bool isFullScreen;
    Rect& spinnerBox;
    Rect& image;
    const double start;
};

Spinner::Spinner(Object& object, const std::string& text, bool isFullScreen)
    : Component(object),
      isFullScreen(isFullScreen),
      spinnerBox(GetOrAddRect(object).AddChild("holder")),
      image(spinnerBox.AddChild("image")),
      start(app.loop.clock.realTime) {
    const auto& ui = app.Get<UiKit>();
    const glm::vec2 size(ui.Dp(14)), corner = (GetOrAddRect(object).size - size) / 2.0f;
    spinnerBox.setTransform(size.x, size.y, corner.x, corner.y);
    // The box in the middle of the full-screen overlay is as dark as a toast. In a lighter colour
    // it would look like a card of the page.
    if (isFullScreen)
        ui.Card(spinnerBox, UiKit::title * Color(1, 1, 1, 0.94f)).ninePatchCornerSize = ui.Dp(1.5f);
    image.Place(5, 5, 4.5f, 3.5f).Add<Image>("loading", isFullScreen ? UiKit::white : UiKit::blue);
    spinnerBox.AddChild("text")
        .Place(14, 4, 0, 9)
        .Add<Label>(text, ui.Font(15, isFullScreen ? UiKit::white : UiKit::faded, Align::Centre));
    spinnerBox.SetVisible(false);
}

// Uses real time, so that the ring also rotates while the game is paused.
void Spinner::Update() {
    static constexpr double showDelay = 0.2;
    const double elapsed = app.loop.clock.realTime - start;
    if (elapsed >= showDelay && !spinnerBox.object.IsSelfActive()) {
        spinnerBox.SetVisible(true);
        if (isFullScreen) PlaySFX(app, "loading");
    }
    image.rotation = float(std::fmod(elapsed, 1.0) * -360);
}

class Loading : public Component {
public:
    Loading(Object& object, const std::string& text);
    void OnDestroy() override;
};

Loading::Loading(Object& object, const std::string& text) : Component(object) {
    const auto& ui = app.Get<UiKit>();
    Rect& overlay = GetOrAddRect(object).setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    overlay.onClick = [] {};
    overlay.onDragStart = [] {};
    overlay.Add<Spinner>(text, true);
    app.Get<Touch>().SetGesturesBlocked(true);
}

void Loading::OnDestroy() {
    const auto* currentOverlay = app.Find<Loading>();
    if (!currentOverlay || currentOverlay == this) app.Get<Touch>().SetGesturesBlocked(false);
}

}  // namespace

static Loading* FindLoadingOverlay(App& app) {
    auto* overlay = app.Find<Loading>();
    return overlay && !overlay->object.IsDestroyed() ? overlay : nullptr;
}

void ShowLoading(App& app, const std::string& text) {
    if (Rect* canvas = app.Get<UiKit>().GetCanvas()) ShowLoading(*canvas, text);
}

void ShowLoading(Rect& canvas, const std::string& text) {
    if (!FindLoadingOverlay(canvas.app))
        canvas.app.ProvideIn<Loading>(canvas.AddChild("Loading").object, text);
}

void HideLoading(App& app) {
    Loading* overlay = FindLoadingOverlay(app);
    if (!overlay) return;
    overlay->object.Destroy();
    app.Get<Touch>().SetGesturesBlocked(false);
}

Rect& AddSpinner(Rect& parent) {
    Rect& spinner = parent.AddChild("Trying").setTransform(parent.size.x, parent.size.y, 0, 0);
    spinner.acceptsTouches = false;
    spinner.Add<Spinner>("加载中", false);
    return spinner;
}
