#include "engine/core/Easing.h"
#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/screen/canvas/Markup.h"
#include "engine/screen/canvas/ScrollView.h"
#include "game/account/Api.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/ui/HtmlToText.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/RetryButton.h"
#include "game/ui/view/Screen.h"

namespace {

// Converts a document to markup. Each line is a paragraph; a line that starts with "# " is a
// heading. Everything else is shown as it is.
std::string ToMarkup(const std::string& document) {
    std::string markup;
    for (std::size_t from = 0, to; from < document.size(); from = to + 1) {
        to = std::min(document.find('\n', from), document.size());
        const std::string line = document.substr(from, to - from);
        if (line.starts_with("# "))
            markup += "<size=120%><b><color=#5C6178>" + EscapeMarkup(line.substr(2)) +
                      "</color></b></size>";
        else
            markup += EscapeMarkup(line);
        markup += '\n';
    }
    return markup;
}

class DocumentScreen : public Screen {
public:
    using Screen::Screen;

protected:
    void AddTextCard(const std::string& document, Align align, float size = 15) {
        if (!scroll) {
            Rect& window = holder.AddChild("scroll").setTransform(ui.screenWidth, holder.size.y,
                                                                  -ui.xPad(), 0);
            scroll = &window.Add<ScrollView>();
            scroll->content.size = {ui.screenWidth, ui.Dp(1)};
        }
        const float width = ui.Dp(39), top = scroll->content.size.y;
        Rect& page = scroll->content.AddChild("page");
        ui.Card(page).ninePatchCornerSize = ui.Dp(1.5f);
        Rect& text = page.AddChild("text");
        auto& label = text.Add<Label>(ToMarkup(document), ui.Font(size, UiKit::black, align));
        label.spacing = {ui.Dp(0.7f), ui.Dp(0.9f)};
        const float height = label.GetTextSize(width).y;
        page.setTransform(ui.Dp(43), height + ui.Dp(4), ui.Dp(2) + ui.xPad(), top);
        text.setTransform(width, height, ui.Dp(2), ui.Dp(2));
        scroll->content.size.y += height + ui.Dp(5);
    }

private:
    ScrollView* scroll = nullptr;
};

class CreditsScreen : public DocumentScreen {
public:
    explicit CreditsScreen(Object& object) : DocumentScreen(object) {
        titleContent = "澄屿制作名单";
    }
    void Start() override {
        Screen::Start();
        const std::filesystem::path documents = ResourceFolder() / "Documents";
        AddTextCard(GetFileContent(documents / "credits.txt"), Align::Centre);
        AddTextCard(GetFileContent(documents / "notices.txt"), Align::Left, 10);
    }
};

// Shows the text of a web page of the game server.
class WebScreen : public DocumentScreen {
public:
    using DocumentScreen::DocumentScreen;
    void Start() override {
        Screen::Start();
        app.loop.Run(*this, Load());
    }
    std::string url;

private:
    Task<> Load();
};

Task<> WebScreen::Load() {
    co_await Seconds(app.loop, 0.3);  // waits until the screen has slid in
    Rect& bar = holder.AddChild("progress")
                    .setTransform(0, 4 * ui.lineHeight, 0, holder.size.y - 4 * ui.lineHeight);
    bar.Add<Image>("", UiKit::blue);
    const auto fill = [this, &bar](float progress, double seconds) {
        return AnimateValue<float>(app.loop, bar, bar.size.x, progress * ui.screenWidth, seconds,
                                   [&bar](float width) { bar.setWidth(width); });
    };
    const Loop::TweenId progressTween = fill(0.8f, 3);
    const auto page = co_await app.Get<Web>().Get(url);
    app.loop.Stop(progressTween);
    bar.object.Destroy();
    if (page.Succeeded()) co_return AddTextCard(HtmlToText(page.body), Align::Left);
    AddRetryButton(holder, [this] { app.loop.Run(*this, Load()); });
}

}  // namespace

void OpenCreditsScreen(App& app) {
    PlaySFX(app, "tap");
    Open<CreditsScreen>(app, "VCCredits").Show();
}

void OpenWeb(App& app, const std::string& url) {
    PlaySFX(app, "tap");
    auto& screen = Open<WebScreen>(app, "VCWeb");
    screen.url = url;
    screen.Show();
}
