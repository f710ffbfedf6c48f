#include "game/battle/run/stories/view/PlaneReality.h"

#include <algorithm>

#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

// Units
static constexpr float depth = -12, ahead = -12;
static constexpr float apart = 8.4f, first = -2;
static constexpr float swing = 0.3f;
static constexpr float sight = 13;  // how far the player sees to each side
// Drifting objects stay left of this x position, because the giant appears to the right of it.
static constexpr float lastPlace = 45;

PlaneReality::PlaneReality(Object& object)
    : Component(object),
      fighters(app.Get<Fighters>()),
      moonbeam(object.AddChild("Moonbeam").Add<Transform>()) {
    for (std::size_t i = 0; i < pods.size(); ++i) {
        Object& pod = object.AddChild("Pods");
        pod.Add<Transform>(glm::vec3(first + apart * float(i), depth, ahead));
        pods[i] = &pod.Add<ModelRenderer>(app.Get<Models>().Get(Models::Environment, "Pods"));
        // The sleepers are below the road and must not cast shadows on it.
        pods[i]->kind = ModelInstance::Backdrop;
        PlayEffect(pod, "Sleeper", {-1.6f, 1, -4.2f});
        PlayEffect(pod, "Sleeper", {2.4f, 0, -5});
    }
    PlayEffect(moonbeam.object, "Moonbeam", {});
    AddDrifting();
}

void PlaneReality::AddDrifting() {
    static constexpr struct {
        Models::Group group;
        const char* model;
        glm::vec3 place;
        float yaw, size, pace, turn;
    } all[] = {
        {Models::Environment, "DreamWhale", {7, -7, -3.5f}, 78, 1.5f, 0.35f, 0},
        {Models::Effect, "CountedSheep", {-1, -5, -7}, 60, 1.7f, 0.22f, 9},
        {Models::Effect, "CountedSheep", {12, -9, 2}, 200, 1.5f, 0.16f, -7},
        {Models::Environment, "DreamPillow", {2.5f, -8, 3}, 20, 1.2f, 0.12f, 5},
        {Models::Environment, "DreamPillow", {10, -4.5f, -8.5f}, 70, 0.9f, 0.2f, -8},
        {Models::Environment, "DreamClock", {15, -6, -6}, 190, 1.1f, 0.14f, 6},
    };
    for (const auto& one : all) {
        Object& thing = object.AddChild(one.model);
        auto& transform = thing.Add<Transform>(one.place);
        transform.SetYaw(one.yaw);
        transform.scale = glm::vec3(one.size);
        thing.Add<ModelRenderer>(app.Get<Models>().Get(one.group, one.model)).kind =
            ModelInstance::Backdrop;
        drifting.push_back({transform, one.place.y, one.pace, one.turn});
    }
}

// Moves the objects sideways. An object that the player has left behind reappears ahead of them.
void PlaneReality::Drift(float playerX) {
    const double time = app.loop.clock.time;
    const auto passed = float(app.loop.clock.Delta());
    for (std::size_t i = 0; i < drifting.size(); ++i) {
        const auto& [transform, height, pace, turn] = drifting[i];
        glm::vec3& place = transform.position;
        place.x += pace * passed;
        place.y = height + swing * float(std::sin(0.5 * time + 1.7 * double(i)));
        if (place.x < playerX - sight && place.x + 2 * sight < lastPlace) place.x += 2 * sight;
        transform.SetYaw(transform.Yaw() + turn * passed);
    }
}

Transform& PlaneReality::Outermost(bool isLeft) const {
    const auto placeOf = [](const ModelRenderer* pod) {
        return pod->object.Find<Transform>()->position.x;
    };
    const auto [left, right] = std::ranges::minmax_element(pods, {}, placeOf);
    return *(*(isLeft ? left : right))->object.Find<Transform>();
}

void PlaneReality::Update() {
    const double time = app.loop.clock.time;
    for (std::size_t i = 0; i < pods.size(); ++i)
        pods[i]->lift.y = swing * float(std::sin(0.8 * time + 2.1 * double(i)));

    const Player* me = fighters.Me();
    if (!me) return;
    moonbeam.position = me->transform.WorldPosition();
    Drift(moonbeam.position.x);
    MovePods(moonbeam.position.x);
}

void PlaneReality::MovePods(float playerX) {
    const int now = int(std::floor((playerX + 5.5f) / 8 - 1));
    if (now == area) return;
    Transform& pod = Outermost(now > area);
    pod.position.x += (now > area ? 1 : -1) * apart * float(pods.size());
    area = now;
}

void PlaneReality::HaveNightmare() {
    app.Get<Audio>().PlayShort("dark8", AssetGroups::UIType::BATTLE);
    // The sleeper glows red three times.
    app.loop.Tween(*this, 6, [pod = pods[0]](double share) {
        const double strength = std::pow(std::sin(share * 3 * std::numbers::pi), 2);
        pod->flash = glm::vec4(1, 0.16f, 0.1f, 0.6f * float(strength));
    });
}
