#pragma once
#include <array>

#include "engine/screen/InputEvents.h"
#include "engine/screen/canvas/Rect.h"

class Canvas;
class Window;

// Calls the touch handlers of the elements under the player's fingers.
class TouchDispatcher : public WeakRefTarget {
public:
    TouchDispatcher(const Canvas& canvas, const Logger& log, const Window& window);

    void HandleFinger(const FingerEvent& finger);
    void ScrollElementAt(glm::vec2 position, float pixelsUp);
    void CancelAllTouches();           // ends all touches without a click
    void SuppressClick(int fingerId);  // this finger can still drag, but no longer clicks anything

    // The clickable element that a finger is pressing, or null.
    const Rect* GetPressedElement() const;
    // True while an element with this `dragAxis` is dragged.
    bool IsDragging(DragAxis axis) const;

private:
    using Handler = TouchHandler Rect::*;
    // A finger on the screen, and the elements that it touches. These are weak references, because
    // each element can be destroyed during the touch.
    struct FingerPress {
        WeakRef<Rect> touchedElement;  // the topmost element where the finger touched the screen
        WeakRef<Rect> clickTarget{};   // the element that is clicked when the finger is lifted
        WeakRef<Rect> onDownTarget{};  // the element whose onDown handler was called
        WeakRef<Rect> dragTarget{};
        glm::vec2 startPosition, lastPosition;
        bool hasFingerMoved = false;  // farther than a thumb drifts during a tap
        bool isFingerInsideElement = true;

        // Returns the point that the player wants to click. A thumb drifts during a tap, so after a
        // short movement this is still the point where it first touched the screen. But elements
        // with an onDown handler can show during the touch whether the finger is still on them. For
        // these, the current point is used, so that the click matches what the player sees.
        glm::vec2 GetIntendedPoint(glm::vec2 position) const {
            return hasFingerMoved || onDownTarget ? position : startPosition;
        }
    };

    void HandleFingerDown(FingerPress& press, int fingerId, glm::vec2 position);
    void HandleFingerMove(FingerPress& press, int fingerId, glm::vec2 position);
    void HandleFingerUp(const FingerPress& press, int fingerId, glm::vec2 position);
    void CancelFingerPress(const FingerPress& press, int fingerId);
    void StartElementDrag(FingerPress& press, int fingerId, glm::vec2 position);
    void CallTouchHandler(Handler handler, const WeakRef<Rect>& element, const FingerPress& press,
                          int fingerId, glm::vec2 position);

    const Canvas& canvas;
    const Logger& log;
    const Window& window;
    std::array<std::optional<FingerPress>, 10> pressByFinger;  // index: the finger's id
    std::pair<const Rect*, std::int64_t> lastClick;            // the clicked element, and the frame
};
