#pragma once
#include "engine/screen/canvas/Image.h"

enum class ButtonType { Blue, White, WhiteLight, Gray, Dark, Yellow, Green, BlueLight, Red, None };

// Colours the background image of a button. While the player presses the button, it is darker and
// slightly smaller.
class UiButton : public Component {
public:
    explicit UiButton(Object& object, ButtonType type = ButtonType::Blue);

    void SetTypeButton(ButtonType type);

    // Returns the colour of texts on a new button: white on strong colours, otherwise grey or blue.
    static Color TextColor(ButtonType type);
    // Returns the colour of the outline around the button's text: a darker shade of the button's
    // colour if the text is white, otherwise transparent.
    static Color OutlineColor(ButtonType type);
    static constexpr float outlineWidth = 0.13f;  // layout units

    Image* Background() const;
    bool enabled = true;  // false: the button does not change when it is pressed

private:
    void SetPressed(bool isPressed);
    void UpdateButtonColors(bool isPressed);

    Rect& rect;
    ButtonType typeButton;
    bool isFingerDown = false;
    Loop::TweenId bounceTween = 0;
};
