#include "game/battle/fighters/view/PortraitStage.h"

#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Canvas.h"

static PlayerPortrait& AddPlayer(Object& object) {
    object.Add<Stage>();
    Object& player = object.AddChild("player");
    player.Add<Transform>().SetYaw(155);
    return player.Add<PlayerPortrait>();
}

PortraitStage::PortraitStage(Object& object, glm::ivec2 size)
    : Component(object), player(AddPlayer(object)), stage(*object.Find<Stage>()), surface(size) {
    stage.atmosphere.hasSky = false;
    stage.atmosphere.light = {1.12f, 1.08f, 1.02f};
    stage.atmosphere.shade = {0.7f, 0.68f, 0.9f};
    PlayEffect(object, "PortraitShade", {});

    // The visible area has space for the largest hats and for a sword on the back.
    constexpr float away = 20, down = 10, halfHeight = 1.45f;
    constexpr glm::vec3 middle(0, 1.08f, 0);
    const float pitch = glm::radians(down);
    stage.camera.turn = {down, 0, 0};
    stage.camera.eye = middle + away * glm::vec3(0, std::sin(pitch), -std::cos(pitch));
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(halfHeight / away));

    app.Get<Canvas>().drawingBackground.Listen(*this, [this](glm::ivec2) {
        if (this->object.IsActive()) stage.Draw(surface);
    });
}

void PortraitStage::Turn(float degrees) {
    auto& stand = *player.object.Find<Transform>();
    stand.SetYaw(stand.Yaw() + degrees);
}
