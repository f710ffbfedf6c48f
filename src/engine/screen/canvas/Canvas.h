#pragma once
#include "engine/screen/canvas/Fingers.h"
#include "engine/screen/canvas/Fonts.h"
#include "engine/screen/canvas/Painter.h"
#include "engine/screen/canvas/Pictures.h"

class TextField;

// Draws the rectangles of its app and takes the window's touches to them. A service of the app,
// which has its Window and AssetGroups by then; there is one at most.
class Canvas : public WeakRefTarget {
public:
    explicit Canvas(App& app);

    // Draws a frame: first the worlds of who listens to `below`, then the rectangles over them.
    // That switches depth test and culling off and leaves blending on.
    void Draw();
    Event<glm::ivec2> drawingBackground;  // the window's size

    // The topmost element at a point of the screen that takes touches.
    Rect* HitTest(glm::vec2 point) const;

    // What can be seen now, in drawing order.
    struct Element {
        Rect* rect;
        Box seen;  // the part of it that is neither clipped nor beyond the screen
        float alpha;
    };
    std::vector<Element> Elements() const;
    WeakRef<Rect> cover;  // while it is there, it hides all that lies below

    Painter painter;
    Pictures pictures;
    Fonts fonts;
    TouchDispatcher touchDispatcher;
    WeakRef<TextField> focus;  // the field that the player writes in
    std::string
        committedText;       // by a finger, in any field: some input methods write it into the next
    Event<> lettersRefused;  // it has left out what no font of ours can show
    float unit = 10;         // pixels of one layout unit, in which screens are laid out

private:
    void DrawTree(const Object& object, AffineTransform placement, float alpha);
    void FollowPress();
    static Rect* HitTestTree(const Object& object, glm::vec2 point);
    static void ListTree(const Object& object, Box clip, float alpha, std::vector<Element>& out);

    App& app;
    Window& window;
    const Rect* pressed = nullptr;  // grows darker while a finger rests on it
    float darkness = 0;
};
