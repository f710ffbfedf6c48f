#include "game/ui/view/Loading.h"

#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/PlaySFX.h"

namespace {

// A rotating ring above a text, in the middle of its rectangle. It appears only if loading takes
// longer than a moment.
class Spinner : public Component {
public:
    Spinner(Object& object, const std::string& text, bool isVeil);
    void Update() override;

private:
    const bool isFullScreen;
    Rect& holder;
    Rect& image;
    const double start;
};

Spinner::Spinner(Object& object, const std::string& text, bool isVeil)
    : Component(object),
      isFullScreen(isVeil),
      holder(GetOrAddRect(object).AddChild("holder")),
      image(holder.AddChild("image")),
      start(app.loop.clock.realTime) {
    const auto& ui = app.Get<UiKit>();
    const glm::vec2 size(ui.Dp(14)), corner = (GetOrAddRect(object).size - size) / 2.0f;
    holder.setTransform(size.x, size.y, corner.x, corner.y);
    // The overlay is as dark as a toast, so that it does not look like a card of the page.
    if (isVeil) ui.Card(holder, UiKit::title * Color(1, 1, 1, 0.94f)).corner = ui.Dp(1.5f);
    image.Place(5, 5, 4.5f, 3.5f).Add<Image>("loading", isVeil ? UiKit::white : UiKit::blue);
    holder.AddChild("text")
        .Place(14, 4, 0, 9)
        .Add<Label>(text, ui.Font(15, isVeil ? UiKit::white : UiKit::faded, Align::Centre));
    holder.Show(false);
}

// Uses real time, so that the ring also rotates while the game is paused.
void Spinner::Update() {
    static constexpr double patience = 0.2;
    const double waited = app.loop.clock.realTime - start;
    if (waited >= patience && !holder.object.IsSelfActive()) {
        holder.Show(true);
        if (isFullScreen) PlaySFX(app, "loading");
    }
    image.rotation = float(std::fmod(waited, 1.0) * -360);
}

class Loading : public Component {
public:
    Loading(Object& object, const std::string& text);
    void OnDestroy() override;
};

Loading::Loading(Object& object, const std::string& text) : Component(object) {
    const auto& ui = app.Get<UiKit>();
    Rect& veil = GetOrAddRect(object).setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    veil.onClick = [] {};
    veil.onDragStart = [] {};
    veil.Add<Spinner>(text, true);
    app.Get<Touch>().Block(true);
}

void Loading::OnDestroy() {
    const auto* live = app.Find<Loading>();
    if (!live || live == this) app.Get<Touch>().Block(false);
}

}  // namespace

static Loading* FindLoading(App& app) {
    auto* veil = app.Find<Loading>();
    return veil && !veil->object.IsDestroyed() ? veil : nullptr;
}

void ShowLoading(App& app, const std::string& text) {
    if (Rect* canvas = app.Get<UiKit>().GetCanvas()) ShowLoading(*canvas, text);
}

void ShowLoading(Rect& canvas, const std::string& text) {
    if (!FindLoading(canvas.app))
        canvas.app.ProvideIn<Loading>(canvas.AddChild("Loading").object, text);
}

void HideLoading(App& app) {
    Loading* veil = FindLoading(app);
    if (!veil) return;
    veil->object.Destroy();
    app.Get<Touch>().Block(false);
}

Rect& AddSpinner(Rect& place) {
    Rect& trying = place.AddChild("Trying").setTransform(place.size.x, place.size.y, 0, 0);
    trying.takesTouch = false;
    trying.Add<Spinner>("加载中", false);
    return trying;
}
