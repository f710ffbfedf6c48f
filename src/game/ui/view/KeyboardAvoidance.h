#pragma once
#include "engine/screen/canvas/TextField.h"
#include "game/ui/view/UiKit.h"

// Keeps what players write above their phone's keyboard. Screens that make room for it themselves
// hear its height from KeyboardHeight; else the page is lifted, as far as the field needs. A
// service of the app.
class KeyboardAvoidance : public WeakRefTarget {
public:
    explicit KeyboardAvoidance(App& app);

private:
    void UpdateLift();
    float RequiredLift(
        float keyboard) const;  // how far the field would have to go up from its place

    App& app;
    Window& window;
    UiKit& ui;
    double movedAt = 0;
    float lift = 0, speed = 0;
};
