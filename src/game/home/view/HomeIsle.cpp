#include "game/home/view/HomeIsle.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "game/battle/rooms/view/RoomThemes.h"

// degrees; not 180, so that the figure looks slightly past the camera
static constexpr float towardUs = 155;
static constexpr float playerAside = -0.5f;
static constexpr glm::vec3 friendPlace(0.75f, 0, 0.1f);
static constexpr double floatSeconds = 4;
// scale of the isle's models, just large enough for two figures
static constexpr float isleSize = 0.88f;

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
        part.Add<Transform>().scale = glm::vec3(isleSize);
        part.Add<ModelRenderer>(shape).kind = kind;
    }
    return isle;
}

static PlayerPortrait& AddPortrait(Object& isle, const char* name, glm::vec3 place, float yaw) {
    Object& portrait = isle.AddChild(name);
    portrait.Add<Transform>(place).SetYaw(yaw);
    return portrait.Add<PlayerPortrait>();
}

HomeIsle::HomeIsle(Object& object)
    : Component(object),
      stage(app.ProvideIn<Stage>(object)),
      isle(AddIsle(object)),
      player(AddPortrait(isle, "player", {}, towardUs)),
      companion(AddPortrait(isle, "FriendPortrait", friendPlace, 360 - towardUs)),
      playerTransform(*player.object.Find<Transform>()) {
    const RoomTheme& look = app.Get<RoomThemes>().Get("home");
    stage.atmosphere = look.atmosphere;
    PlayEffect(object, look.ambientEffect, {});
    AddClouds();
    companion.object.SetActive(false);
    player.idleMode = companion.idleMode = PlayerPortrait::IdleMode::AtHome;
    stage.drawing.Listen(*this, [this](glm::ivec2 size) { LookAtIsle(size); });
    pan.moved.Listen(*this, [this] { Turn(); });
    if (auto* touch = app.Find<Touch>()) touch->Add(pan);
}

void HomeIsle::AddClouds() {
    struct Place {
        glm::vec3 at;
        float yaw, size;
    };
    static constexpr Place places[] = {
        {{-5.2f, -1.6f, 5}, 10, 1.2f}, {{5.6f, -2.6f, 7}, -14, 1.5f}, {{-3.4f, -4.8f, 2}, 6, 0.9f},
        {{3.8f, -5.4f, 0}, -8, 0.8f},  {{0, -7.4f, 6}, 4, 1.6f},      {{-7.5f, -7, 9}, 12, 1.7f},
        {{7.2f, -8, 4}, -12, 1.2f},    {{-6.5f, 4.6f, 18}, 8, 1.1f},  {{6.8f, 2.6f, 20}, -6, 1.3f},
    };
    for (const Place& place : places) {
        Object& cloud = object.AddChild("cloud");
        auto& transform = cloud.Add<Transform>(place.at);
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
    constexpr float edge = 11;  // just outside the picture on the widest screen
    for (Transform* cloud : clouds) {
        float& x = cloud->position.x;
        x += 0.16f * float(app.loop.clock.Delta()) * (1 - cloud->position.z / 40);
        if (x > edge) x -= 2 * edge;
    }
}

void HomeIsle::Update() {
    const double laps = app.loop.clock.time / floatSeconds;
    isle.Find<Transform>()->position.y = 0.07f * float(std::sin(2 * std::numbers::pi * laps));
    DriftClouds();
}

// Places the camera so that the isle has the same width on all screens, relative to the screen.
void HomeIsle::LookAtIsle(glm::vec2 picture) {
    constexpr float away = 26, down = 15, halfWidth = 2.95f * isleSize;
    constexpr glm::vec3 middle(0, 0.35f, 0);
    const float pitch = glm::radians(down);
    const float halfHeight = halfWidth / size * picture.y / picture.x;
    const glm::vec3 back(0, std::sin(pitch), -std::cos(pitch)), up(0, std::cos(pitch), back.y);
    stage.camera.turn = {down, 0, 0};
    stage.camera.eye = middle + away * back - verticalOffset * halfHeight * up;
    stage.camera.fieldOfView = glm::degrees(2 * std::atan(halfHeight / away));
}

// Rotates the player's figure. Dragging across the whole screen turns it once around.
void HomeIsle::Turn() {
    const bool isHere = !dragArea || dragArea->ScreenBox().Contains(pan.startPoint);
    if (!object.IsActive() || !stage.isOn || app.Get<Touch>().GetCurrIndex() != 0 || !isHere)
        return;
    app.loop.Stop(turnTween);
    const float share = pan.deltaTranslation.x / float(app.Get<Window>().size.Get().x);
    playerTransform.SetYaw(playerTransform.Yaw() - 360 * share);
}

void HomeIsle::ShowFriend(const StructUser& user, bool isSlow) {
    companion.hasDressed = false;  // dress it again: it can be another companion than before
    companion.Show(user);
    companion.object.SetActive(true);
    MovePlayer(playerAside, isSlow);
}

void HomeIsle::HideFriend(bool isSlow) {
    companion.object.SetActive(false);
    MovePlayer(0, isSlow);
}

void HomeIsle::SetSearching(bool on) {
    player.idleMode = on ? PlayerPortrait::IdleMode::Waiting : PlayerPortrait::IdleMode::AtHome;
    if (on == bool(searchEffect)) return;
    if (on) {
        searchEffect = PlayEffect(isle, "CompanionCall", {});
        player.PlayGesture("lookout");
    } else {
        searchEffect->Stop();
        searchEffect = {};
    }
}

void HomeIsle::Celebrate() {
    SetSearching(false);
    PlayEffect(isle, "CompanionFound", {});
    for (PlayerPortrait* one : {&player, &companion}) one->PlayGesture("cheer");
}

void HomeIsle::MovePlayer(float aside, bool isSlow) {
    playerTransform.position = {aside, 0, 0};
    FaceCamera(isSlow);
}

void HomeIsle::FaceCamera(bool isSlow) {
    app.loop.Stop(turnTween);
    if (!isSlow) return playerTransform.SetYaw(towardUs);
    // Turns in the direction that is shorter.
    const float yaw = playerTransform.Yaw();
    const float way = std::remainder(towardUs - yaw, 360.0f);
    turnTween = Change<float>(app.loop, *this, 0, way, 0.3,
                              [this, yaw](float turned) { playerTransform.SetYaw(yaw + turned); });
}
