#pragma once
#include "engine/screen/canvas/TextField.h"
#include "game/ui/view/UiKit.h"

class Window;

// Keeps the text field that the player is editing above the phone's keyboard. Screens that make
// room for the keyboard themselves use KeyboardHeight. On all others, this lifts the whole page as
// far as the field needs. A service of the app.
class KeyboardAvoidance : public WeakRefTarget {
public:
    explicit KeyboardAvoidance(App& app);

private:
    void UpdatePageLift();
    float GetRequiredPageLift(float keyboard) const;

    App& app;
    Window& window;
    UiKit& ui;
    double keyboardMovedAt = 0;
    float pageLift = 0;  // pixels
    float speed = 0;     // pixels per second
};
