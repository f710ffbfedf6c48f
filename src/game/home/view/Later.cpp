#include "game/home/view/Later.h"

#include <cmath>
#include <numbers>

#include "game/kit/view/Screen.h"

namespace {

// Floats up and down a little.
class Floating : public Component {
public:
    explicit Floating(Object& object)
        : Component(object), rect(RectOf(object)), middle(rect.position.y) {}
    void Update() override {
        constexpr double seconds = 4;
        const double laps = app.loop.clock.time / seconds;
        rect.position.y =
            middle + app.Get<UiKit>().Dp(0.5f) * float(std::sin(2 * std::numbers::pi * laps));
    }

private:
    Rect& rect;
    const float middle;
};

}  // namespace

void AddLater(Rect& page, const std::string& picture, const std::string& title) {
    const UiKit& ui = page.app.Get<UiKit>();
    const float above = ui.screenHeight - page.OnScreen().max.y;  // the sky reaches the top
    page.AddChild("sky")
        .setTransform(ui.screenWidth, page.size.y + above, 0, -above)
        .Add<Image>("loginBackground");
    const float width = ui.Dp(37), height = ui.Dp(20), left = (page.size.x - width) / 2;
    const float top = page.size.y * 0.45f - height / 2;
    Rect& card = page.AddChild("later").setTransform(width, height, left, top);
    ui.Card(card).corner = ui.Dp(1.5f);
    card.AddChild("picture").Place(13, 13, 12, -7).Add<Image>(picture);
    card.object.Child("picture")->Add<Floating>();
    card.AddChild("title")
        .Place(37, 3, 0, 8)
        .Add<Label>(title, ui.Font(20, UiKit::title, Align::Centre, true));
    card.AddChild("text")
        .Place(31, 5, 3, 12)
        .Add<Label>("这里还在布置，\n很快就能进来逛逛了。",
                    ui.Font(15, UiKit::black, Align::Centre));
}

namespace {

class LaterScreen : public Screen {
public:
    using Screen::Screen;
    void Start() override {
        Screen::Start();
        AddLater(holder, picture, titleContent);
    }
    std::string picture;
};

}  // namespace

void ShowLater(App& app, const std::string& picture, const std::string& title) {
    auto& screen = Open<LaterScreen>(app, "VC");
    screen.titleContent = title;
    screen.picture = picture;
    screen.Show();
}
