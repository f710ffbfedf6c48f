#pragma once
#include "engine/screen/canvas/Image.h"

enum class ButtonType { Blue, White, WhiteLight, Gray, Dark, Yellow, Green, BlueLight, Red, None };

// Gives the image of its rectangle the colour of a kind of button, darkens it while a finger
// presses it and lets it give way a little.
class UiButton : public Component {
public:
    explicit UiButton(Object& object, ButtonType type = ButtonType::Blue);

    void SetTypeButton(ButtonType type);

    // White words on a button have a rim of its deep colour. Clear where its words are dark.
    static Color OutlineColor(ButtonType type);
    static constexpr float outlineWidth = 0.13f;  // units

    Image* Background() const;
    bool enabled = true;  // false: keeps the colour that it has, such as that of a button at rest

private:
    void Press(bool on);
    void Paint(bool isPressed);

    Rect& rect;
    ButtonType typeButton;
    bool isDown = false;
    Loop::TweenId bounce = 0;
};
