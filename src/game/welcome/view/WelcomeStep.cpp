#include "game/welcome/view/WelcomeStep.h"

#include "game/account/Answered.h"
#include "game/kit/view/InputField.h"
#include "game/kit/view/OneClick.h"

WelcomeStep::WelcomeStep(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(RectOf(object)),
      page(rect.AddChild("background")) {
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    page.setTransform(ui.screenWidthPad(), ui.screenHeight, ui.xPad(), 0);
}

Rect& WelcomeStep::AddCard(float height) {
    Rect& card = page.AddChild("card");
    card.setTransform(ui.Dp(42.95f), ui.Dp(height), ui.Dp(2), ui.Dp(2) + ui.getiPhoneXTop());
    ui.Card(card).corner = ui.Dp(2);
    return card;
}

void WelcomeStep::AddTitle(std::string text) {
    AddText("title", 3).Add<Label>(std::move(text), ui.Font(18, UiKit::title, Align::Centre, true));
}

void WelcomeStep::AddContent(std::string text, float top) {
    AddText("content", top)
        .Add<Label>(std::move(text), ui.Font(15, UiKit::black, Align::Centre))
        .middle = 0;
}

Rect& WelcomeStep::AddText(const char* name, float top) {
    Rect& text = page.AddChild(name);
    text.setTransform(page.size.x, ui.Dp(8), 0, ui.Dp(top) + ui.getiPhoneXTop());
    text.takesTouch = false;
    return text;
}

void WelcomeStep::AddButton(std::string text, float top, std::function<void()> press) {
    Rect& button = page.AddChild("button");
    const float width = ui.Dp(20);
    button.setTransform(width, ui.Dp(5), (page.size.x - width) / 2,
                        ui.Dp(top) + ui.getiPhoneXTop());
    ui.Button(button, std::move(text));
    OneClickRx(button, std::move(press));
}

TextField& WelcomeStep::AddField(const char* name, const char* placeholder, float top,
                                 std::size_t limit) {
    const float width = ui.Dp(36);
    Rect& box = page.AddChild(name).setTransform(width, ui.Dp(5), (page.size.x - width) / 2,
                                                 ui.Dp(top) + ui.getiPhoneXTop());
    return AddInputField(box, {.characterLimit = limit, .placeholder = placeholder});
}

Task<bool> WelcomeStep::Succeeds(Task<Outcome<>> asked, std::string refusal) {
    auto& screen = app.Get<PlayerScreen>();
    screen.ShowLoading("加载中");
    const Outcome<> outcome = co_await asked;
    screen.HideLoading();
    if (outcome) co_return true;
    screen.Toast(outcome.ending == Ending::NoAnswer ? noNetwork : refusal);
    co_return false;
}
