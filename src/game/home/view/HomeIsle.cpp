#include "game/home/view/HomeIsle.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/battle/rooms/view/RoomThemes.h"

// degrees; not 180, so that the figure looks slightly past the camera
static constexpr float yawToCamera = 155;
static constexpr float playerX = -0.5f;
static constexpr glm::vec3 companionPosition(0.75f, 0, 0.1f);
static constexpr double floatPeriod = 4;
// scale of the isle's models, just large enough for two figures
static constexpr float isleScale = 0.88f;
static constexpr float cameraDistance = 26;

static Object& AddIsle(Object& object) {
    Object& isle = object.AddChild("isle");
    isle.Add<Transform>();
    const std::pair<const char*, ModelInstance::Kind> parts[] = {
        {"HomeIsle", ModelInstance::Backdrop},
        {"HomeMeadow", ModelInstance::Ground},
        {"HomeGarden", ModelInstance::Prop}};
    for (const auto& [model, kind] : parts) {
        const auto shape = isle.app.Get<Models>().Get(Models::Look, model);
        Object& part = isle.AddChild(model);
        part.Add<Transform>().scale = glm::vec3(isleScale);
        part.Add<ModelRenderer>(shape).kind = kind;
    }
    return isle;
}

static PlayerPortrait& AddPortrait(Object& isle, const char* name, glm::vec3 position, float yaw) {
    Object& portrait = isle.AddChild(name);
    portrait.Add<Transform>(position).SetYaw(yaw);
    return portrait.Add<PlayerPortrait>();
}

HomeIsle::HomeIsle(Object& object)
    : Component(object),
      stage(app.ProvideIn<Stage>(object)),
      isle(AddIsle(object)),
      player(AddPortrait(isle, "player", {}, yawToCamera)),
      companion(AddPortrait(isle, "FriendPortrait", companionPosition, 360 - yawToCamera)),
      playerTransform(*player.object.Find<Transform>()) {
    const RoomTheme& theme = app.Get<RoomThemes>().Get("home");
    stage.atmosphere = theme.atmosphere;
    PlayEffect(object, theme.ambientEffect, {});
    AddClouds();
    companion.object.SetActive(false);
    player.idleMode = companion.idleMode = PlayerPortrait::IdleMode::AtHome;
    stage.beforeDrawing.Listen(*this, [this](glm::ivec2 size) { PlaceCamera(size); });
    pan.moved.Listen(*this, [this] { OnIslePanned(); });
    if (auto* touch = app.Find<Touch>()) touch->Add(pan);
}

void HomeIsle::AddClouds() {
    struct CloudPlacement {
        glm::vec3 position;
        float yaw, size;
    };
    static constexpr CloudPlacement placements[] = {
        {{-5.2f, -1.6f, 5}, 10, 1.2f}, {{5.6f, -2.6f, 7}, -14, 1.5f}, {{-3.4f, -4.8f, 2}, 6, 0.9f},
        {{3.8f, -5.4f, 0}, -8, 0.8f},  {{0, -7.4f, 6}, 4, 1.6f},      {{-7.5f, -7, 9}, 12, 1.7f},
        {{7.2f, -8, 4}, -12, 1.2f},    {{-6.5f, 4.6f, 18}, 8, 1.1f},  {{6.8f, 2.6f, 20}, -6, 1.3f},
    };
    for (const CloudPlacement& place : placements) {
        Object& cloud = object.AddChild("cloud");
        auto& transform = cloud.Add<Transform>(place.position);
        transform.SetYaw(place.yaw);
        transform.scale = glm::vec3(place.size);
        cloud.Add<ModelRenderer>(app.Get<Models>().Get(Models::Look, "HomeCloud")).kind =
            ModelInstance::Backdrop;
        clouds.push_back(&transform);
    }
}

// Moves all clouds in the same direction, near ones faster. A cloud that leaves the picture on one
// side comes back on the other.
void HomeIsle::DriftClouds() {
    constexpr float minRange = 11, cloudRadius = 2;
    for (Transform* cloud : clouds) {
        // x position just outside the picture: clouds disappear there
        const float maxX =
            std::max(minRange, halfPictureWidth * (1 + cloud->position.z / cameraDistance) +
                                   cloudRadius * cloud->scale.x);
        float& x = cloud->position.x;
        x += 0.16f * float(app.loop.clock.DeltaTime()) * (1 - cloud->position.z / 40);
        if (x > maxX) x -= 2 * maxX;
    }
}

void HomeIsle::Update() {
    const double periods = app.loop.clock.time / floatPeriod;
    isle.Find<Transform>()->position.y = 0.07f * float(std::sin(2 * std::numbers::pi * periods));
    DriftClouds();
}

// Places the camera so that the isle takes up `isleWidthFraction` of the column's width.
void HomeIsle::PlaceCamera(glm::vec2 imageSize) {
    constexpr float tilt = 15, halfWidth = 2.95f * isleScale;
    constexpr glm::vec3 middle(0, 0.35f, 0);
    const float pitch = glm::radians(tilt);
    const float halfHeight =
        halfWidth / isleWidthFraction * imageSize.y / Window::ComputeColumnWidth(imageSize);
    halfPictureWidth = halfHeight * imageSize.x / imageSize.y;
    const glm::vec3 back(0, std::sin(pitch), -std::cos(pitch)), up(0, std::cos(pitch), back.y);
    stage.camera.rotation = {tilt, 0, 0};
    stage.camera.eye = middle + cameraDistance * back - isleVerticalOffset * halfHeight * up;
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(halfHeight / cameraDistance));
}

// Rotates the player's figure. Dragging across the whole screen turns it once around.
void HomeIsle::OnIslePanned() {
    const bool isInDragArea = !dragArea || dragArea->GetScreenBox().Contains(pan.startPoint);
    if (!object.IsActive() || !stage.showsModels || app.Get<Touch>().GetCurrIndex() != 0 ||
        !isInDragArea)
        return;
    app.loop.Stop(playerTurnTween);
    const float fraction = pan.deltaTranslation.x / float(app.Get<Window>().size.Get().x);
    playerTransform.SetYaw(playerTransform.Yaw() - 360 * fraction);
}

void HomeIsle::ShowCompanion(const StructUser& user, bool isAnimated) {
    companion.hasDressed = false;  // dress it again: it can be another companion than before
    companion.Show(user);
    companion.object.SetActive(true);
    MovePlayerFigure(playerX, isAnimated);
}

void HomeIsle::HideCompanion(bool isAnimated) {
    companion.object.SetActive(false);
    MovePlayerFigure(0, isAnimated);
}

void HomeIsle::ShowCompanionSearchEffect(bool on) {
    player.idleMode = on ? PlayerPortrait::IdleMode::Waiting : PlayerPortrait::IdleMode::AtHome;
    if (on == bool(companionSearchEffect)) return;
    if (on) {
        companionSearchEffect = PlayEffect(isle, "CompanionCall", {});
        player.PlayGesture("lookout");
    } else {
        companionSearchEffect->Stop();
        companionSearchEffect = {};
    }
}

void HomeIsle::PlayCompanionFoundEffect() {
    ShowCompanionSearchEffect(false);
    PlayEffect(isle, "CompanionFound", {});
    for (PlayerPortrait* portrait : {&player, &companion}) portrait->PlayGesture("cheer");
}

void HomeIsle::MovePlayerFigure(float x, bool isAnimated) {
    playerTransform.position = {x, 0, 0};
    FaceCamera(isAnimated);
}

void HomeIsle::FaceCamera(bool isAnimated) {
    app.loop.Stop(playerTurnTween);
    if (!isAnimated) return playerTransform.SetYaw(yawToCamera);
    const float yaw = playerTransform.Yaw();
    const float shortestTurn = std::remainder(yawToCamera - yaw, 360.0f);
    playerTurnTween =
        AnimateValue<float>(app.loop, *this, 0, shortestTurn, 0.3,
                            [this, yaw](float turned) { playerTransform.SetYaw(yaw + turned); });
}
