#pragma once
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InputField.h"

// The panel in which a player edits one value: a name, a city, a search. It lies at the top, above
// the keyboard. The back key closes it whatever lies over it; its button doesn't.
//
//     void NameSheet::Start() {
//         SetUI("昵称", [this] { Submit(field->Text()); });
//         field = &AddField({.characterLimit = 16, .text = name, .autoFocus = true});
//     }
class InputSheet : public Dialog {
public:
    using Dialog::Dialog;

protected:
    void SetUI(const std::string& stringTitle, std::function<void()> onButtonClick);
    // For several lines, or another content of that many units between title and button.
    void SetUI(const std::string& stringTitle, float heightContent,
               std::function<void()> onButtonClick);
    TextField& AddField(const InputStyle& style);  // as high as its style and the sheet want

    Rect* button = nullptr;

private:
    float heightContent = 6;
};
