#include "game/home/view/TeamPreview.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"

static constexpr float aside = 0.95f;

TeamPreview::TeamPreview(Object& object, const StructUser& me, const StructUser* companion)
    : Component(object),
      stage(object.AddChild("stage").Add<Stage>()),
      surface(GetOrAddRect(object).size) {
    stage.atmosphere.hasSky = false;
    stage.atmosphere.fogDepth = 100;
    stage.atmosphere.light = {1.12f, 1.08f, 1.02f};
    stage.atmosphere.shade = {0.7f, 0.68f, 0.9f};
    player = &Add("player", me, companion ? -aside : 0, companion ? 168 : 155);
    if (companion) other = &Add("companion", *companion, aside, 192);
    auto& image = GetOrAddRect(object).Add<Image>();
    image.texture = surface.texture;
    image.takesTouch = false;
    PlaceCamera();
    app.Get<Canvas>().drawingBackground.Listen(*this, [this](glm::ivec2) { stage.Draw(surface); });
}

PlayerPortrait& TeamPreview::Add(const char* name, const StructUser& user, float x, float yaw) {
    Object& place = stage.object.AddChild(name);
    place.Add<Transform>(glm::vec3(x, 0, 0)).SetYaw(yaw);
    auto& portrait = place.Add<PlayerPortrait>();
    portrait.Show(user);
    PlayEffect(place, "PortraitShade", {});
    return portrait;
}

// Places the camera. The picture has space above the figures, for hats and for the moment when the
// companion pops up.
void TeamPreview::PlaceCamera() {
    constexpr float away = 24, down = 8, height = 2.6f, foot = -0.16f;
    const float pitch = glm::radians(down);
    const glm::vec3 middle(0, foot + height / 2, 0);
    stage.camera.turn = {down, 0, 0};
    stage.camera.eye = middle + away * glm::vec3(0, std::sin(pitch), -std::cos(pitch));
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(height / 2 / away));
}

void TeamPreview::Start() {
    player->PlayGesture("greet");
    if (!other) return;
    auto& place = *other->object.Find<Transform>();
    place.scale = glm::vec3(0.01f);
    app.loop.Delay(*this, 0.15, [this, &place] {
        PlayEffect(stage.object, "CompanionFound", place.position, 0, 0.6f);
        other->PlayGesture("greet");
        Change<float>(
            app.loop, *this, 0.3f, 1, 0.35, [&place](float size) { place.scale = glm::vec3(size); },
            {}, EaseBack);
    });
}
