#include "game/ui/view/Dialog.h"

#include "engine/core/Easing.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TouchArea.h"

Dialog::Dialog(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object)),
      holder(rect.AddChild("holder")),
      card(ui.Card(holder)),
      close(rect.AddChild("close")) {
    card.ninePatchCornerSize = ui.Dp(1.5f);
    close.Add<Image>("close");
    holder.SetVisible(false);  // hidden until the layout is complete
    close.SetVisible(false);
}

void Dialog::Open(float height, BackKeyHandling back) {
    SetHeight(height);
    Appear(back);
}

void Dialog::SetHeight(float height) {
    const float top = (ui.screenHeight - ui.Dp(height)) / 2;
    holder.setTransform(ui.Dp(43), ui.Dp(height), 0, top);
    close.setTransform(ui.Dp(4), ui.Dp(4), 0, top - ui.Dp(1));
    SetCardLeft(ui.Dp(2) + ui.xPad());
}

void Dialog::SetCardLeft(float pixels) {
    holder.setXLeft(pixels);
    close.setXLeft(pixels + ui.Dp(40));
}

void Dialog::Appear(BackKeyHandling back) {
    if (!opensWithoutSound) PlaySFX(app, "alert");
    ui.DimScreenBehind(rect);
    OnBackdropClick(rect, [this] { AlertBackgroundClick(); });
    close.onClick = [this] { AlertBackgroundClick(); };
    ExpandHitArea(close);
    // A tap on the card must not reach the background, which would close the dialog.
    holder.onClick = [] {};
    close.SetVisible(showCloseButton);
    holder.SetVisible(true);
    holder.scale = glm::vec2(0.9f);
    AnimateValue<float>(
        app.loop, holder, 0.9f, 1, 0.2, [this](float scale) { holder.scale = glm::vec2(scale); },
        {}, EaseBack);
    const auto onBack = [this, back] {
        if (back != BackKeyHandling::Never) OnBackPressed();
    };
    layer.Open(onBack, back == BackKeyHandling::Always);
    willDestroyInAnimShow = isAbleToDestroyInAnimShowing;
    if (!willDestroyInAnimShow)
        app.loop.Delay(*this, 0.6, [this] { willDestroyInAnimShow = true; });
}

Label& Dialog::AddTitle(const std::string& text, float top) {
    Rect& title = holder.AddChild("title").Place(43, 3, 0, top);
    auto& label = title.Add<Label>(text, ui.Font(18, UiKit::title, Align::Centre, true));
    label.shrinksToFit = true;
    return label;
}

Rect& Dialog::AddButton(const std::string& text, float top) {
    Rect& button = holder.AddChild("button").Place(15, 5, 14, top);
    ui.Button(button, text, ButtonType::Blue);
    return button;
}

void Dialog::AlertBackgroundClick() {
    if (showCloseButton) Dismiss();
}

void Dialog::OnBackPressed() {
    if (showCloseButton) Dismiss();
}

void Dialog::Dismiss() {
    if (!willDestroyInAnimShow || object.IsDestroyed()) return;
    PlaySFX(app, "close");
    Close();
}

void Dialog::Close() {
    if (object.IsDestroyed()) return;
    ui.UndimScreen(rect);
    object.Destroy();
}

void Dialog::OnDestroy() {
    if (OnAlertDismiss) OnAlertDismiss();
}
