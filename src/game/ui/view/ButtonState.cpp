#include "game/ui/view/ButtonState.h"

void SetButtonState(Rect& button, const std::string& text, bool isEnabled) {
    auto& label = *button.object.Find<Label>();
    label.text = text;
    label.style.color = isEnabled ? UiKit::white : UiKit::black;
    auto& uiButton = *button.object.Find<UiButton>();
    uiButton.SetTypeButton(isEnabled ? ButtonType::Blue : ButtonType::Gray);
    uiButton.enabled = isEnabled;
}
