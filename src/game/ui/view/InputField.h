#pragma once
#include "engine/screen/canvas/TextField.h"
#include "game/ui/view/UiKit.h"

enum class InputColorType { WHITE, WHITELIGHT, TRANSPARENT };

struct InputStyle {
    bool isMultiline = false;  // up to 8 lines
    InputColorType background = InputColorType::WHITELIGHT;
    std::size_t characterLimit = 0;  // 0: none
    std::string placeholder, text;
    bool autoFocus = false;  // the keyboard rises with the next frame
    std::function<void()> onReturn;
};

// Makes a rectangle a field to write in. The text stands one unit off its sides.
TextField& AddInputField(Rect& frame, const InputStyle& style);
