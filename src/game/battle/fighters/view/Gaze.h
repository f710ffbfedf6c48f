#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/3d/ModelRenderer.h"

// Turns the head of a figure towards a point. The body does not turn.
class Gaze final : public Component {
public:
    explicit Gaze(Object& object);

    // Returns the angle between the direction of the body and a position, in degrees from -180 to
    // 180.
    float GetYawTo(glm::vec3 position) const;

    void Turn(float yaw, double seconds = 0.2);  // `yaw` in degrees; 0 is straight ahead
    void LookAt(glm::vec3 position) { Turn(GetYawTo(position)); }

private:
    ModelRenderer& figure;
    const Transform& body;
    Loop::TweenId turnTween = 0;
};
