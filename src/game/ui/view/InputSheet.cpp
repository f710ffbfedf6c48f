#include "game/ui/view/InputSheet.h"

void InputSheet::SetUI(const std::string& stringTitle, std::function<void()> onButtonClick) {
    SetUI(stringTitle, heightContent, std::move(onButtonClick));
}

void InputSheet::SetUI(const std::string& stringTitle, float height,
                       std::function<void()> onButtonClick) {
    heightContent = height;
    SetHeight(20 + height);
    const float top = ui.getiPhoneXTop() + ui.Dp(2);
    holder.setYTop(top);
    close.setYTop(top - ui.Dp(1));
    AddTitle(stringTitle, 4);
    button = &AddButton("好", 11 + height);
    button->onClick = std::move(onButtonClick);
    Appear(BackKeyHandling::Always);
}

TextField& InputSheet::AddField(const InputStyle& style) {
    const float height = style.isMultiline ? heightContent - 1 : 5;
    return AddInputField(holder.AddChild("field").Place(39, height, 2, 10), style);
}
