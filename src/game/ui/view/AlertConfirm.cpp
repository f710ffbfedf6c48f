#include "game/ui/view/AlertConfirm.h"

void AlertConfirm::Start() {
    Alert::Start();
    button->setXLeft(ui.Dp(22));
    Rect& secondButton = holder.AddChild("buttonVice").Place(15, 5, 6, buttonTop);
    ui.Button(secondButton, stringButtonVice, ButtonType::Gray);
    secondButton.onClick = [this] { ClickSecondaryButton(); };
}

void AlertConfirm::ClickSecondaryButton() {
    // copy the handler, because it may assign a new one to OnClickVice
    const auto handler = OnClickVice;
    if (handler) handler();
    Dismiss();
}

void AlertConfirm::OnBackPressed() {
    stringButtonVice == "取消" ? ClickSecondaryButton() : Alert::OnBackPressed();
}

AlertConfirm& ShowQuestion(App& app, std::string question, std::function<void()> then) {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringContent = std::move(question);
    alert.OnClick = std::move(then);
    return alert;
}
