#include "game/battle/fighters/view/PortraitStage.h"

#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/battle/fighters/view/PlayerPortrait.h"

static PlayerPortrait& AddPlayer(Object& object) {
    object.Add<Stage>();
    Object& player = object.AddChild("player");
    player.Add<Transform>().SetYaw(155);
    return player.Add<PlayerPortrait>();
}

PortraitStage::PortraitStage(Object& object, glm::ivec2 size)
    : Component(object),
      player(AddPlayer(object)),
      stage(*object.Find<Stage>()),
      renderTarget(size) {
    stage.atmosphere.hasSky = false;
    stage.atmosphere.lightColour = {1.12f, 1.08f, 1.02f};
    stage.atmosphere.shadeColour = {0.7f, 0.68f, 0.9f};
    PlayEffect(object, "PortraitShade", {});

    // The visible area has space for the largest hats and for a sword on the back.
    constexpr float cameraDistance = 20, cameraPitch = 10, halfHeight = 1.45f;
    constexpr glm::vec3 centre(0, 1.08f, 0);
    const float pitch = glm::radians(cameraPitch);
    stage.camera.rotation = {cameraPitch, 0, 0};
    stage.camera.eye = centre + cameraDistance * glm::vec3(0, std::sin(pitch), -std::cos(pitch));
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(halfHeight / cameraDistance));

    app.Get<Canvas>().drawingBackground.Listen(*this, [this](glm::ivec2) {
        if (this->object.IsActive()) stage.Draw(renderTarget);
    });
}

void PortraitStage::Turn(float degrees) {
    auto& transform = *player.object.Find<Transform>();
    transform.SetYaw(transform.Yaw() + degrees);
}
