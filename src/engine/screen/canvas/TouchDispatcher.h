#pragma once
#include <array>

#include "engine/screen/Window.h"
#include "engine/screen/canvas/Rect.h"

class Canvas;

// Calls the touch handlers of the elements under the player's fingers.
class TouchDispatcher : public WeakRefTarget {
public:
    TouchDispatcher(const Canvas& canvas, const Logger& log, float centimetre);

    void HandleFinger(const FingerEvent& finger);
    void Scroll(glm::vec2 at, float way);
    void CancelAll();  // ends all touches as if the system had taken them away: nothing is clicked
    void SuppressClick(int finger);  // this finger can still drag, but no longer clicks anything

    // The element that would be clicked if a finger were lifted now, or null.
    const Rect* Pressed() const;
    // True while an element that moves only along this axis is dragged.
    bool IsDragging(DragAxis way) const;

private:
    using Handler = TouchHandler Rect::*;
    struct Press {
        // Weak references, because each of these elements can be destroyed during the touch.
        WeakRef<Rect> hit, click{}, down{}, dragged{};
        glm::vec2 start, last;
        bool isMoved = false, isInside = true;

        // Returns the point that the player wants to click. A thumb drifts during a tap, so this is
        // normally the point where it touched the screen. Elements with an onDown handler show
        // whether the finger is still on them: there the current point is used.
        glm::vec2 Meant(glm::vec2 at) const { return isMoved || down ? at : start; }
    };

    void Down(Press& press, int finger, glm::vec2 at);
    void Move(Press& press, int finger, glm::vec2 at);
    void Up(const Press& press, int finger, glm::vec2 at);
    void Cancel(const Press& press, int finger);
    void StartDrag(Press& press, int finger, glm::vec2 at);
    void Send(Handler handler, const WeakRef<Rect>& to, const Press& press, int finger,
              glm::vec2 at);

    const Canvas& canvas;
    const Logger& log;
    const float centimetre;  // pixels per centimetre
    std::array<std::optional<Press>, 10> presses;
    // The element that was clicked last, and the frame of that click.
    std::pair<const Rect*, std::int64_t> latestClick;
};
