#pragma once
#include "game/ui/view/RingMesh.h"
#include "game/ui/view/UiKit.h"

// The joystick that moves the player. A finger can be put down anywhere near the bottom of the
// screen; its direction from the centre of the ring counts. On a computer, the arrow keys and W, A,
// S and D work as well.
class Joystick final : public Component {
public:
    // The rectangle of `object` must start at the top left corner of the screen.
    explicit Joystick(Object& object);
    void Update() override;

    Event<glm::vec3> onKey;  // sent each frame: the direction in x and z, or 0 without input
    Event<> tappedOutside;   // sent for taps on the rest of the screen

private:
    void Arrange();
    void HandlePress(const TouchEvent& event);
    // Sets the direction in which the player walks: from the centre of the ring to the finger.
    void SetTargetPosition(glm::vec2 touchPosition);
    void ResetPointer();
    void CircleScale(float radius);  // animates `touchCircle` to this radius
    void SetJoystickRadius(float radius);
    void ShowArrow();  // shows `direction` only while `touchCircle` has its full size

    UiKit& ui;
    glm::vec2 originalPosition{0};  // centre of the ring, from the bottom left of the screen
    const float joystickPressedRadius;
    Rect& touchAreaUp;  // the part of the screen above `touchArea`
    Rect& touchArea;
    Rect& ring;
    Rect& direction;        // arrow that shows where the player walks
    RingMesh& touchShade;   // edge of `touchCircle`
    RingMesh& touchCircle;  // grows while the joystick is touched
    std::optional<int> activePointerId;
    glm::vec3 targetPosition{0};  // from the centre of the ring to the finger, in x and z
    std::array<bool, 4> pressedArrowKeys{};  // up, left, down, right
    Loop::TweenId tween = 0;
};
