#pragma once
#include "engine/screen/canvas/TextField.h"
#include "game/ui/view/UiKit.h"

enum class InputColorType { WHITE, WHITELIGHT, TRANSPARENT };

struct InputStyle {
    bool isMultiline = false;
    InputColorType background = InputColorType::WHITELIGHT;
    std::size_t characterLimit = 0;  // 0: no limit
    std::string placeholder;
    std::string text;
    bool autoFocus = false;  // true: selects the field when it appears, which opens the keyboard
    std::function<void()> onReturn;
};

// Turns a rectangle into a text field.
TextField& AddInputField(Rect& frame, const InputStyle& style);
