#pragma once
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InputField.h"

// A panel in which the player edits one value, such as a name, a city or a search term. It is at
// the top of the screen, above the keyboard. The back key closes it even if another dialog covers
// it. Its button does not close it.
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
    // Adds title and button, and opens the panel. `heightContent` is the height of the content
    // between them, in layout units. Without it, a text field with one line fits there.
    void SetUI(const std::string& stringTitle, float heightContent,
               std::function<void()> onButtonClick);
    // a multiline field fills the panel's content area
    TextField& AddField(const InputStyle& style);

    Rect* button = nullptr;

private:
    float heightContent = 6;
};
