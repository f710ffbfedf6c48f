#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/stage/Figure.h"

// Turns the head of a figure after somebody, while its body stays as it is.
class Gaze final : public Component {
public:
    explicit Gaze(Object& object);  // of the figure

    // How far a place lies to its side, in degrees from -180 to 180.
    float AngleTo(glm::vec3 place) const;

    void Turn(float yaw, double seconds = 0.2);  // degrees from straight ahead, which is 0
    void LookAt(glm::vec3 place) { Turn(AngleTo(place)); }

private:
    ModelRenderer& figure;
    const Transform& body;
    Loop::TweenId turnTween = 0;
};
