#include "game/battle/fighters/view/Gaze.h"

#include "engine/core/Easing.h"

Gaze::Gaze(Object& object)
    : Component(object), figure(*object.Find<ModelRenderer>()), body(*object.Find<Transform>()) {}

float Gaze::GetYawTo(glm::vec3 position) const {
    const glm::vec3 offset = position - body.WorldPosition();
    return std::remainder(glm::degrees(std::atan2(offset.x, offset.z)) - body.Yaw(), 360.0f);
}

void Gaze::Turn(float yaw, double seconds) {
    app.loop.Stop(turnTween);
    turnTween = AnimateValue<float>(app.loop, *this, figure.headYaw, yaw, seconds,
                                    [this](float now) { figure.headYaw = now; });
}
