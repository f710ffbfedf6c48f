#pragma once
#include "game/data/GSubjects.h"
#include "game/ui/view/InputField.h"

// The input bar at the bottom of a chat: a text field, a button that shows emoji in place of the
// keyboard, and a send button. The bar's rectangle must be as wide as the screen.
class MessageInputField : public Component {
public:
    enum class KeyboardType { NONE, TEXT, EMOJI };

    explicit MessageInputField(Object& object, bool isInBattle = false);
    void Start() override;
    void OnDestroy() override;

    std::function<void(const std::string&)> OnSubmit;
    TextField& inputField;

    void EmojiHide();
    KeyboardType Type() const { return keyboardType; }

    static constexpr float barHeight = 7, emojiHeight = 29;  // layout units

private:
    void OnReturn();  // sends the message
    void OnInputFocus();
    void OnEmojiClick();
    void OnKeyboardHeightChanged(float pixels);
    void SetKeyboardType(KeyboardType type);
    void LoadEmoji();
    void EmojiClick(const std::string& emoji);

    UiKit& ui;
    KeyboardHeight& keyboard;
    Rect& inputBar;
    Rect& emojiHolder;
    Image* inputEmoji = nullptr;  // button that opens the emoji keyboard
    float preHolderY = 0;         // position of the bar without a keyboard
    KeyboardType keyboardType = KeyboardType::NONE;
    // whether the phone's own keyboard is open; only updated while `keyboardType` is TEXT
    bool isKeyboardUp = false;
    Loop::TweenId keyboardHeightTimer = 0;  // waits until the keyboard has stopped moving
};
