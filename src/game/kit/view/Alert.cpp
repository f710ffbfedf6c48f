#include "game/kit/view/Alert.h"

#include "engine/core/Easing.h"
#include "game/kit/view/PlaySFX.h"

Alert::Alert(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(RectOf(object)),
      holder(rect.AddChild("holder")) {
    holder.Show(false);  // until it is laid out
}

// Texts of the data tables write a line break as two characters.
static std::string WithLineBreaks(std::string_view text) {
    std::string lines;
    for (; !text.empty(); text.remove_prefix(1)) {
        const bool isBreak = text.starts_with("\\n");
        lines += isBreak ? '\n' : text[0];
        if (isBreak) text.remove_prefix(1);
    }
    return lines;
}

glm::vec2 Alert::GetContentSize() {
    static constexpr float widths[] = {38, 27, 31, 38};
    const bool isAsked = arg >= 1 && arg <= 3;
    if (isAsked) content->style.align = Align::Left;
    const float width = ui.Dp(widths[isAsked ? arg : 0]);
    return {width, content->Preferred(width).y + ui.Dp(1)};
}

void Alert::Start() {
    const bool hasPicture = !stringImage.empty(), hasTitle = !stringTitle.empty();
    const float titleTop = hasPicture ? 13 : 4;
    const float contentTop = titleTop + (hasTitle ? 4 : 0);

    Rect& text = holder.AddChild("content");
    content =
        &text.Add<Label>(WithLineBreaks(stringContent), ui.Font(15, UiKit::black, Align::Centre));
    content->spacing = {ui.Dp(0.7f), ui.Dp(0.7f)};
    const glm::vec2 size = GetContentSize();
    const float bottom = ui.Dp(contentTop) + size.y;

    const float width = ui.Dp(43), height = bottom + ui.Dp(11);
    holder.setTransform(width, height, (ui.screenWidth - width) / 2,
                        (ui.screenHeight - height) / 2);
    ui.Card(holder).corner = ui.Dp(1.5f);
    holder.onClick = [] {};  // keeps taps on the box from the background

    text.setTransform(size.x, size.y, (width - size.x) / 2, ui.Dp(contentTop));
    if (hasTitle) {
        Rect& title = holder.AddChild("title").Place(43, 3, 0, titleTop);
        auto& label = title.Add<Label>(stringTitle, ui.Font(18, UiKit::title, Align::Centre, true));
        UiKit::QualityTitle(label, quality);
    }
    if (hasPicture) AddPicture();

    button =
        &holder.AddChild("button").setTransform(ui.Dp(15), ui.Dp(5), ui.Dp(14), bottom + ui.Dp(2));
    textButton = &ui.Button(*button, stringButton);
    button->onClick = [this] { AlertClick(); };
    if (showCloseButton) {
        Rect& close = holder.AddChild("close").Place(4, 4, 40, -1);
        close.Add<Image>("close");
        close.onClick = [this] { AlertBackgroundClick(); };
    }
    Open();
}

void Alert::AddPicture() {
    Rect& frame = holder.AddChild("imageQuality").Place(7, 7, 18, 4);
    UiKit::QualityImage(frame.Add<Image>(), quality);
    holder.AddChild("image").Place(7, 7, 18, 4).Add<Image>(stringImage);
}

void Alert::Open() {
    PlaySFX(app, "alert");
    ui.Dim(rect);
    rect.onClick = [this] { AlertBackgroundClick(); };
    holder.Show(true);
    Change<float>(
        app.loop, holder, 0.9f, 1, 0.2, [this](float scale) { holder.scale = glm::vec2(scale); },
        {}, EaseBack);
    layer.Take([this] {
        if (showCloseButton) Dismiss();
    });
    willDestroyInAnimShow = isAbleToDestroyInAnimShowing;
    if (!willDestroyInAnimShow)
        app.loop.Delay(*this, 0.6, [this] { willDestroyInAnimShow = true; });
}

void Alert::AlertClick() {
    PlaySFX(app, "confirm");
    const auto call = OnClick;  // it may put another in its place
    if (call) call();
    if (dismissWhenClickAlert) object.Destroy();
}

void Alert::AlertBackgroundClick() {
    if (!showCloseButton) return;
    if (OnClickBackground) OnClickBackground();
    Dismiss();
}

void Alert::Dismiss() {
    if (!willDestroyInAnimShow || object.IsDestroyed()) return;
    PlaySFX(app, "close");
    object.Destroy();
}

void Alert::UpdateButtonText(std::string text) {
    stringButton = std::move(text);
    if (textButton) textButton->text = stringButton;
}
