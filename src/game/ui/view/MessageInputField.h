#pragma once
#include "game/data/GSubjects.h"
#include "game/ui/view/InputField.h"

// The bar at the foot of a chat: a text, the emoji that can take the keyboard's place, and a button
// to send. It rises with either; the chat's list follows the same KeyboardHeight. Its rectangle
// is as wide as the screen.
class MessageInputField : public Component {
public:
    enum class KeyboardType { NONE, TEXT, EMOJI };

    explicit MessageInputField(Object& object, bool isInBattle = false);
    void Start() override;
    void OnDestroy() override;

    std::function<void(const std::string&)> OnSubmit;  // hears what may be sent
    TextField& inputField;

    void EmojiHide();
    KeyboardType Type() const { return keyboardType; }

    static constexpr float barHeight = 7, emojiHeight = 29;  // units

private:
    void OnReturn();
    void OnInputFocus();
    void OnEmojiClick();
    void OnKeyboardHeightChanged(float pixels);
    void SetKeyboardType(KeyboardType type);
    void LoadEmoji();
    void EmojiClick(const std::string& emoji);

    UiKit& ui;
    KeyboardHeight& keyboard;
    Rect& holder;
    Rect& emojiHolder;
    Image* inputEmoji = nullptr;
    float preHolderY = 0;
    KeyboardType keyboardType = KeyboardType::NONE;
    bool isKeyboardUp = false;  // the phone's own
    Loop::TweenId heightDebounce = 0;
};
