#pragma once
#include "engine/screen/canvas/Rect.h"

class Window;

// Draws the rectangles of its app and takes the window's touches to them. A service of the app:
// there is one at most.
class Canvas : public Tracked {
public:
    Canvas(App& app, Window& window);
    ~Canvas();

    // On top of what is there already. It switches depth test and culling off and leaves blending
    // on; who draws next sets what it needs.
    void Draw();

    // The topmost element at a point of the screen that takes touches.
    Rect* Hit(glm::vec2 point) const;

private:
    App& app;
    Window& window;
};
