#include "game/kit/view/Offer.h"

void ShowOffer(Rect& button, const std::string& text, bool isOpen) {
    auto& label = *button.object.Find<Label>();
    label.text = text;
    label.style.color = isOpen ? UiKit::white : UiKit::black;
    auto& face = *button.object.Find<UiButton>();
    face.SetTypeButton(isOpen ? ButtonType::Blue : ButtonType::Gray);
    face.enabled = isOpen;
}
