#include "game/battle/run/stories/view/PlaneReality.h"

#include <algorithm>
#include <numbers>

#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

// Positions of the pods, which are capsules with sleeping people below the road. In units.
static constexpr float podY = -12, podZ = -12;
static constexpr float podSpacing = 8.4f, firstPodX = -2;
static constexpr float floatHeight = 0.3f;
static constexpr float viewDistance = 13;  // how far the player sees to each side
// Drifting objects never reappear to the right of this x position, because the giant appears there.
static constexpr float maxDriftX = 45;

PlaneReality::PlaneReality(Object& object)
    : Component(object),
      fighters(app.Get<Fighters>()),
      moonbeam(object.AddChild("Moonbeam").Add<Transform>()) {
    for (std::size_t i = 0; i < podsWithSleepers.size(); ++i) {
        Object& pod = object.AddChild("Pods");
        pod.Add<Transform>(glm::vec3(firstPodX + podSpacing * float(i), podY, podZ));
        podsWithSleepers[i] =
            &pod.Add<ModelRenderer>(app.Get<Models>().Get(Models::Environment, "Pods"));
        // The sleeping people are below the road and must not cast shadows on it.
        podsWithSleepers[i]->kind = ModelInstance::Backdrop;
        PlayEffect(pod, "Sleeper", {-1.6f, 1, -4.2f});
        PlayEffect(pod, "Sleeper", {2.4f, 0, -5});
    }
    PlayEffect(moonbeam.object, "Moonbeam", {});
    AddDriftingObjects();
}

void PlaneReality::AddDriftingObjects() {
    static constexpr struct {
        Models::ModelCategory group;
        const char* modelName;
        glm::vec3 position;
        float yaw, size, speed, turnSpeed;
    } objectRows[] = {
        {Models::Environment, "DreamWhale", {7, -7, -3.5f}, 78, 1.5f, 0.35f, 0},
        {Models::Effect, "CountedSheep", {-1, -5, -7}, 60, 1.7f, 0.22f, 9},
        {Models::Effect, "CountedSheep", {12, -9, 2}, 200, 1.5f, 0.16f, -7},
        {Models::Environment, "DreamPillow", {2.5f, -8, 3}, 20, 1.2f, 0.12f, 5},
        {Models::Environment, "DreamPillow", {10, -4.5f, -8.5f}, 70, 0.9f, 0.2f, -8},
        {Models::Environment, "DreamClock", {15, -6, -6}, 190, 1.1f, 0.14f, 6},
    };
    for (const auto& row : objectRows) {
        Object& child = object.AddChild(row.modelName);
        auto& transform = child.Add<Transform>(row.position);
        transform.SetYaw(row.yaw);
        transform.scale = glm::vec3(row.size);
        child.Add<ModelRenderer>(app.Get<Models>().Get(row.group, row.modelName)).kind =
            ModelInstance::Backdrop;
        driftingObjects.push_back({transform, row.position.y, row.speed, row.turnSpeed});
    }
}

// Moves the objects sideways. An object that the player has left behind reappears ahead of them.
void PlaneReality::MoveDriftingObjects(float playerX) {
    const double time = app.loop.clock.time;
    const auto elapsed = float(app.loop.clock.DeltaTime());
    for (std::size_t i = 0; i < driftingObjects.size(); ++i) {
        const auto& [transform, height, speed, turnSpeed] = driftingObjects[i];
        glm::vec3& position = transform.position;
        position.x += speed * elapsed;
        position.y = height + floatHeight * float(std::sin(0.5 * time + 1.7 * double(i)));
        if (position.x < playerX - viewDistance && position.x + 2 * viewDistance < maxDriftX)
            position.x += 2 * viewDistance;
        transform.SetYaw(transform.Yaw() + turnSpeed * elapsed);
    }
}

Transform& PlaneReality::FindOutermostPodWithSleepers(bool isLeft) const {
    const auto getX = [](const ModelRenderer* pod) {
        return pod->object.Find<Transform>()->position.x;
    };
    const auto [left, right] = std::ranges::minmax_element(podsWithSleepers, {}, getX);
    return *(*(isLeft ? left : right))->object.Find<Transform>();
}

void PlaneReality::Update() {
    const double time = app.loop.clock.time;
    for (std::size_t i = 0; i < podsWithSleepers.size(); ++i)
        podsWithSleepers[i]->object.Find<Transform>()->position.y =
            podY + floatHeight * float(std::sin(0.8 * time + 2.1 * double(i)));

    const Player* me = fighters.Me();
    if (!me) return;
    moonbeam.position = me->transform.WorldPosition();
    MoveDriftingObjects(moonbeam.position.x);
    MovePodsWithPlayer(moonbeam.position.x);
}

void PlaneReality::MovePodsWithPlayer(float playerX) {
    const int newSection = int(std::floor((playerX + 5.5f) / 8 - 1));
    if (newSection == playerRoadSection) return;
    Transform& pod = FindOutermostPodWithSleepers(newSection > playerRoadSection);
    pod.position.x +=
        (newSection > playerRoadSection ? 1 : -1) * podSpacing * float(podsWithSleepers.size());
    playerRoadSection = newSection;
}

void PlaneReality::ShowNightmare() {
    app.Get<Audio>().PlayShort("dark8", AssetGroups::UIType::BATTLE);
    app.loop.StartTween(*this, 6, [pod = podsWithSleepers[0]](double progress) {
        const double strength = std::pow(std::sin(progress * 3 * std::numbers::pi), 2);
        pod->flashColour = glm::vec4(1, 0.16f, 0.1f, 0.6f * float(strength));
    });
}
