#include "game/home/view/TeamPreview.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/3d/Stage.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "game/battle/fighters/view/PlayerPortrait.h"

static constexpr float halfDistance = 0.95f;

TeamPreview::TeamPreview(Object& object, const StructUser& me, const StructUser* companion)
    : Component(object),
      stage(object.AddChild("stage").Add<Stage>()),
      renderTarget(GetOrAddRect(object).size) {
    stage.atmosphere.hasSky = false;
    stage.atmosphere.fogDepth = 100;
    stage.atmosphere.lightColour = {1.12f, 1.08f, 1.02f};
    stage.atmosphere.shadeColour = {0.7f, 0.68f, 0.9f};
    playerPortrait =
        &AddPortrait("player", me, companion ? -halfDistance : 0, companion ? 168 : 155);
    if (companion) companionPortrait = &AddPortrait("companion", *companion, halfDistance, 192);
    auto& image = GetOrAddRect(object).Add<Image>();
    image.texture = renderTarget.texture;
    image.acceptsTouches = false;
    PlaceCamera();
    app.Get<Canvas>().drawingBackground.Listen(*this,
                                               [this](glm::ivec2) { stage.Draw(renderTarget); });
}

PlayerPortrait& TeamPreview::AddPortrait(const char* name, const StructUser& user, float x,
                                         float yaw) {
    Object& slot = stage.object.AddChild(name);
    slot.Add<Transform>(glm::vec3(x, 0, 0)).SetYaw(yaw);
    auto& portrait = slot.Add<PlayerPortrait>();
    portrait.Show(user);
    PlayEffect(slot, "PortraitShade", {});
    return portrait;
}

// Places the camera. The picture has space above the figures, for hats and for the moment when the
// companion pops up.
void TeamPreview::PlaceCamera() {
    constexpr float distance = 24, tilt = 8, height = 2.6f, bottom = -0.16f;
    const float pitch = glm::radians(tilt);
    const glm::vec3 middle(0, bottom + height / 2, 0);
    stage.camera.rotation = {tilt, 0, 0};
    stage.camera.eye = middle + distance * glm::vec3(0, std::sin(pitch), -std::cos(pitch));
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(height / 2 / distance));
}

void TeamPreview::Start() {
    playerPortrait->PlayGesture("greet");
    if (!companionPortrait) return;
    auto& transform = *companionPortrait->object.Find<Transform>();
    transform.scale = glm::vec3(0.01f);
    app.loop.Delay(*this, 0.15, [this, &transform] {
        PlayEffect(stage.object, "CompanionFound", transform.position, 0, 0.6f);
        companionPortrait->PlayGesture("greet");
        AnimateValue<float>(
            app.loop, *this, 0.3f, 1, 0.35,
            [&transform](float size) { transform.scale = glm::vec3(size); }, {}, EaseBack);
    });
}
