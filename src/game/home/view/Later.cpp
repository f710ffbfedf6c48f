#include "game/home/view/Later.h"

#include "game/kit/view/Screen.h"

void AddLater(Rect& page, const std::string& picture, const std::string& title) {
    const UiKit& ui = page.app.Get<UiKit>();
    const float width = ui.Dp(43), height = ui.Dp(26);
    Rect& card = page.AddChild("later").setTransform(width, height, (page.size.x - width) / 2,
                                                     page.size.y * 0.4f - height / 2);
    ui.Card(card).corner = ui.Dp(1.5f);
    card.AddChild("picture").Place(8, 8, 17.5f, 3).Add<Image>(picture);
    card.AddChild("title")
        .Place(43, 3, 0, 12.5f)
        .Add<Label>(title, ui.Font(18, UiKit::title, Align::Centre, true));
    card.AddChild("text")
        .Place(35, 6, 4, 16.5f)
        .Add<Label>("这里还在布置，很快就能进来逛逛了。", ui.Font(15, UiKit::black, Align::Centre));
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
