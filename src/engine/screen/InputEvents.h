#pragma once
#include <glm/glm.hpp>
#include <string>

// An event of one finger on the screen. Positions are in pixels from the bottom left corner, as in
// OpenGL.
struct FingerEvent {
    // Cancelled: the system took the touch away from the game. `position` has no meaning then.
    enum Phase { Down, Move, Up, Cancelled };
    int id;  // 0 to 9: a new finger gets the lowest free number
    Phase phase;
    glm::vec2 position;
};

struct KeyEvent {
    // Back: the phone's back key, or Escape.
    static constexpr int Back = 27, Enter = 13, Backspace = 8, Delete = 127;
    static constexpr int Left = 256, Right = 257, Up = 258, Down = 259, Home = 260, End = 261;

    int key;  // a constant above, the character on the key in lower case, or another SDL key code
    // True when the key is pressed, false when it is released. While a key is held, this is
    // reported again and again, except for Back.
    bool isDown;
    bool isCommandHeld;  // the Ctrl or Cmd key is held, as for "copy"
    bool isShiftHeld;
};

// Text that an input method is composing and has not committed yet. Empty when there is none.
struct TextComposition {
    std::string text;
    int caret = 0;  // in characters
};
