#pragma once
#include "game/kit/view/RingMesh.h"
#include "game/kit/view/UiKit.h"

// The stick by which the player walks: a finger that goes down near the bottom of the screen and
// moves away from the middle of the ring. On a desk the arrow keys and W, A, S and D do the same.
class Joystick final : public Component {
public:
    explicit Joystick(Object& object);  // a rectangle that covers the screen
    void Update() override;

    Event<glm::vec3> onKey;  // each frame: the way that the stick points, in x and z; 0 at rest
    Event<> tappedAbove;     // the rest of the screen

private:
    void Press(const TouchEvent& event);
    void SetTargetPosition(glm::vec2 at);
    void ResetPointer();
    void CircleScale(float radius);
    void SetRadius(float radius);
    void ShowArrow();

    UiKit& ui;
    const glm::vec2 originalPosition;  // the middle of the ring, from the bottom left
    const float pressedRadius;
    Rect& ring;
    Rect& direction;
    RingMesh &touchShade, &touchCircle;
    std::optional<int> activePointerId;
    glm::vec3 targetPosition{0};
    std::array<bool, 4> keys{};  // up, left, down, right
    Loop::TweenId tween = 0;
};
