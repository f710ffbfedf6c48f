#include "game/ui/view/Alert.h"

#include "game/ui/view/PlaySFX.h"

// Replaces the two characters "\n" (a backslash and an "n") with a line break. Texts in data tables
// can use this notation, because a row there is a single line.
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
    const bool isAlignedLeft = arg >= 1 && arg <= 3;
    if (isAlignedLeft) content->style.align = Align::Left;
    const float width = ui.Dp(widths[isAlignedLeft ? arg : 0]);
    return {width, content->GetTextSize(width).y + ui.Dp(1)};
}

void Alert::Start() {
    const bool hasPicture = !stringImage.empty(), hasTitle = !stringTitle.empty();
    if (hasPicture) AddLight();
    const float titleTop = hasPicture ? 13 : 4;
    const float contentTop = titleTop + (hasTitle ? 4 : 0);

    Rect& text = holder.AddChild("content");
    content =
        &text.Add<Label>(WithLineBreaks(stringContent), ui.Font(15, UiKit::black, Align::Centre));
    content->spacing = {ui.Dp(0.7f), ui.Dp(0.7f)};
    const glm::vec2 size = GetContentSize();
    buttonTop = contentTop + size.y / ui.unit + 2;
    SetHeight(buttonTop + 9);
    SetCardLeft((ui.screenWidth - ui.Dp(43)) / 2);

    text.setTransform(size.x, size.y, (ui.Dp(43) - size.x) / 2, ui.Dp(contentTop));
    if (hasTitle) UiKit::QualityTitle(AddTitle(stringTitle, titleTop), quality);
    if (hasPicture) AddAlertPicture();

    button = &AddButton(stringButton, buttonTop);
    textButton = button->object.Find<Label>();
    button->onClick = [this] { AlertClick(); };
    Appear();
}

void Alert::AddLight() {
    holder.AddChild("light").Place(43, 15, 0, 0).Add<Image>("light", UiKit::GetGlowColor(quality));
}

void Alert::AddAlertPicture() {
    ui.Card(holder.AddChild("edge").Place(7.8f, 7.8f, 17.6f, 3.6f));
    Rect& frame = holder.AddChild("imageQuality").Place(7, 7, 18, 4);
    UiKit::QualityImage(frame.Add<Image>(), quality);
    holder.AddChild("image").Place(7, 7, 18, 4).Add<Image>(stringImage);
}

void Alert::AlertClick() {
    PlaySFX(app, "confirm");
    const auto handler = OnClick;  // copy the handler, because it may assign a new one to OnClick
    if (handler) handler();
    if (dismissWhenClickAlert) Close();
}

void Alert::AlertBackgroundClick() {
    if (!showCloseButton) return;
    if (OnClickBackground) OnClickBackground();
    Dismiss();
}

void Alert::UpdateButtonText(std::string text) {
    stringButton = std::move(text);
    if (textButton) textButton->text = stringButton;
}

Alert& ShowAlert(App& app, std::string content, std::string title) {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = std::move(title);
    alert.stringContent = std::move(content);
    alert.stringButton = "好";
    alert.showCloseButton = true;
    return alert;
}
