#include "game/battle/fighters/view/Gaze.h"

#include "engine/core/Easing.h"

Gaze::Gaze(Object& object)
    : Component(object), figure(*object.Find<ModelRenderer>()), body(*object.Find<Transform>()) {}

float Gaze::AngleTo(glm::vec3 place) const {
    const glm::vec3 way = place - body.WorldPosition();
    return std::remainder(glm::degrees(std::atan2(way.x, way.z)) - body.Yaw(), 360.0f);
}

void Gaze::Turn(float yaw, double seconds) {
    app.loop.Stop(turnTween);
    turnTween = Change<float>(app.loop, *this, figure.headYaw, yaw, seconds,
                              [this](float now) { figure.headYaw = now; });
}
