#include "game/kit/view/Loading.h"

#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/PlaySFX.h"

namespace {

class Loading : public Component {
public:
    Loading(Object& object, const std::string& text);
    void Update() override;
    void OnDestroy() override;

private:
    Rect& holder;
    Rect& image;
    const double start;
};

Loading::Loading(Object& object, const std::string& text)
    : Component(object),
      holder(RectOf(object).AddChild("holder")),
      image(holder.AddChild("image")),
      start(app.loop.clock.real) {
    const auto& ui = app.Get<UiKit>();
    RectOf(object).setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    RectOf(object).onClick = [] {};
    RectOf(object).onDragStart = [] {};
    const float side = ui.Dp(14);
    holder.setTransform(side, side, (ui.screenWidth - side) / 2, (ui.screenHeight - side) / 2);
    // Dark as a toast: it must not look like one more card of the page.
    ui.Card(holder, UiKit::title * Color(1, 1, 1, 0.94f)).corner = ui.Dp(1.5f);
    image.Place(5, 5, 4.5f, 3.5f).Add<Image>("loading");
    holder.AddChild("text")
        .Place(14, 4, 0, 9)
        .Add<Label>(text, ui.Font(15, UiKit::white, Align::Centre));
    holder.Show(false);
    app.Get<Touch>().Block(true);
}

// In real time: it turns while the game stands still.
void Loading::Update() {
    static constexpr double patience = 0.2;
    const double waited = app.loop.clock.real - start;
    if (waited >= patience && !holder.object.IsSelfActive()) {
        holder.Show(true);
        PlaySFX(app, "loading");
    }
    image.rotation = float(std::fmod(waited, 1.0) * -360);
}

void Loading::OnDestroy() {
    const auto* live = app.Find<Loading>();
    if (!live || live == this) app.Get<Touch>().Block(false);
}

}  // namespace

static Loading* Live(App& app) {
    auto* veil = app.Find<Loading>();
    return veil && !veil->object.IsDestroyed() ? veil : nullptr;
}

void ShowLoading(App& app, const std::string& text) {
    if (Rect* canvas = app.Get<UiKit>().GetCanvas()) ShowLoading(*canvas, text);
}

void ShowLoading(Rect& canvas, const std::string& text) {
    if (!Live(canvas.app)) canvas.app.ProvideIn<Loading>(canvas.AddChild("Loading").object, text);
}

void HideLoading(App& app) {
    Loading* veil = Live(app);
    if (!veil) return;
    veil->object.Destroy();
    app.Get<Touch>().Block(false);
}
