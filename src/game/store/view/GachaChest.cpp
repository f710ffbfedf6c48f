#include "game/store/view/GachaChest.h"

#include "engine/anim/StateMachines.h"
#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "engine/sound/Audio.h"
#include "game/data/Quality.h"

static constexpr float visibleHalfWidth = 1.6f;  // units to each side of the chest
static constexpr float openingHeight = 0.8f;  // where items come out: height above the chest's base

static std::string GetNameForQuality(int quality, const char* name) {
    return name + std::to_string(std::clamp(quality, 1, int(Quality::Legendary)));
}

static Object& AddChest(Stage& stage, const std::string& model) {
    Object& chest = stage.object.AddChild("chest");
    chest.Add<Transform>(glm::vec3(0, -0.5f, 0)).SetYaw(200);
    chest.Add<Animator>(stage.app.Get<StateMachines>().Get("drawChest"));
    chest.Add<ModelRenderer>(stage.app.Get<Models>().Get(Models::Look, model));
    return chest;
}

GachaChest::GachaChest(Object& object, const std::string& model)
    : Component(object),
      stage(object.AddChild("stage").Add<Stage>()),
      renderTarget(GetOrAddRect(object).size),
      chest(AddChest(stage, model)),
      transform(*chest.Find<Transform>()),
      animator(*chest.Find<Animator>()) {
    stage.atmosphere.hasSky = false;
    stage.atmosphere.fogDepth = 100;
    stage.atmosphere.lightColour = {1.12f, 1.08f, 1.02f};
    stage.atmosphere.shadeColour = {0.7f, 0.68f, 0.9f};
    auto& image = GetOrAddRect(object).Add<Image>();
    image.texture = renderTarget.texture;
    image.acceptsTouches = false;
    PlayEffect(chest, "PortraitShade", {}, 0, 1.5f);
    PointCameraAtChest();
    AnimateChestAppearing();
    app.Get<Canvas>().drawingBackground.Listen(*this, [this](glm::ivec2) {
        if (this->object.IsActive()) stage.Draw(renderTarget);
    });
}

void GachaChest::PointCameraAtChest() {
    constexpr float distance = 26, pitchDegrees = 20;
    const float pitch = glm::radians(pitchDegrees);
    const float halfHeight =
        visibleHalfWidth * float(renderTarget.size.y) / float(renderTarget.size.x);
    stage.camera.rotation = {pitchDegrees, 0, 0};
    stage.camera.eye = distance * glm::vec3(0, std::sin(pitch), -std::cos(pitch));
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(halfHeight / distance));
}

void GachaChest::AnimateChestAppearing() {
    AnimateValue<float>(
        app.loop, *this, 0, 1, 0.35, [this](float size) { transform.scale = glm::vec3(size); }, {},
        EaseBack);
    PlaySound("chestShake");
}

void GachaChest::PlaySound(const std::string& name) {
    if (auto* audio = app.Find<Audio>()) audio->PlayMedium(name, false, AssetGroups::UIType::ALL);
}

Task<> GachaChest::Open(int quality) {
    const double shakeTime = quality == Quality::Legendary ? 1.1 : 0.55;
    animator.Set("eager", quality == Quality::Legendary ? 2.4f : 1.8f);
    RunningEffect* light = PlayEffect(chest, GetNameForQuality(quality, "ChestLight"), {});
    PlaySound("chestShake");
    co_await Seconds(app.loop, shakeTime);
    if (light) light->Stop();
    animator.Set("open", 1);
    co_await Seconds(app.loop, 0.14);  // wait until the lid is open
    PlaySound("chestOpen");
    PlayEffect(chest, GetNameForQuality(quality, "ChestBurst"), {});
    PlayEffect(chest, "ChestShine", {});
    co_await Seconds(app.loop, 0.3);

    // Move the chest down: the cards appear in the middle of the screen.
    const glm::vec3 from = transform.position;
    const float halfHeight =
        visibleHalfWidth * float(renderTarget.size.y) / float(renderTarget.size.x);
    AnimateValue<glm::vec3>(
        app.loop, *this, from, {0, -0.82f * halfHeight, 0}, 0.35,
        [this](glm::vec3 now) { transform.position = now; }, {}, EaseInOut);
    co_await Seconds(app.loop, 0.25);
}

void GachaChest::PlayItemLeavesChestEffect(int quality) {
    animator.Set("next", 1);
    PlayEffect(chest, GetNameForQuality(quality, "PieceSparks"), {0, openingHeight, 0});
    PlaySound(GetNameForQuality(quality, "piece"));
}

void GachaChest::PlayItemLandingEffect(int quality) {
    PlayEffect(stage.object, GetNameForQuality(quality, "PieceLanding"), {});
}

glm::vec2 GachaChest::GetChestOpeningPosition() const {
    return stage.camera.ToScreenPoint(transform.position + glm::vec3(0, openingHeight, 0),
                                      renderTarget.size);
}
