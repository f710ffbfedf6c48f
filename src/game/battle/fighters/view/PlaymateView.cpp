#include "game/battle/fighters/view/PlaymateView.h"

#include "engine/anim/Animator.h"
#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/data/NPCs.h"

// Units by which the cloud cat comes down to the player.
static constexpr float loweredDistance = 2.2f;

static float GetYawTowards(const Transform& from, const Transform& to) {
    const glm::vec3 offset = to.WorldPosition() - from.WorldPosition();
    return glm::degrees(std::atan2(offset.x, offset.z));
}

PlaymateView::PlaymateView(Object& object, Object& animal, const Player& player)
    : Component(object),
      animal(animal),
      transform(*animal.Find<Transform>()),
      idleYaw(transform.Yaw()),
      yawToPlayer(GetYawTowards(transform, player.transform)) {
    GetNPCData(animal)->id == NPCData::Corgi ? PlayCorgi() : PlayCatCloud();
}

void PlaymateView::PlayCorgi() {
    static constexpr double playSeconds = 4;
    if (auto* animator = animal.Find<Animator>()) animator->Set("play", 1);
    app.loop.Delay(*this, playSeconds, [this] {
        ShowHeartAboveAnimal("dog1");
        object.Destroy();
    });
}

void PlaymateView::PlayCatCloud() {
    static constexpr double smileDelay = 0.3, leaveDelay = 2.5, moveSeconds = 0.5;
    auto& figure = *animal.Find<ModelRenderer>();
    auto& models = app.Get<Models>();
    LowerAndTurnAnimal(yawToPlayer, loweredDistance);
    app.loop.Delay(*this, smileDelay, [&figure, smile = models.Get(Models::Character, "505Smile")] {
        if (smile) figure.SetModel(smile);
    });
    app.loop.Delay(*this, leaveDelay, [this, &figure, normalShape = figure.GetModel()] {
        figure.SetModel(normalShape);
        ShowHeartAboveAnimal("cat2");
        LowerAndTurnAnimal(idleYaw, 0);
    });
    app.loop.Delay(*this, leaveDelay + moveSeconds, [this] { object.Destroy(); });
}

void PlaymateView::LowerAndTurnAnimal(float toYaw, float distance) {
    static constexpr double seconds = 0.5;
    const float fromYaw = transform.Yaw(), yawDifference = std::remainder(toYaw - fromYaw, 360.0f);
    // Moves only the model: the position of the object decides which players can talk to the
    // animal.
    auto& figure = *animal.Find<ModelRenderer>();
    AnimateValue<float>(app.loop, *this, figure.offset.y, -distance, seconds,
                        [&figure](float now) { figure.offset.y = now; });
    AnimateValue<float>(app.loop, *this, fromYaw, fromYaw + yawDifference, seconds,
                        [this](float now) { transform.SetYaw(now); });
}

void PlaymateView::ShowHeartAboveAnimal(const char* sound) {
    PlayEffect(animal, "HeartBurst", {0, 1.5f, 0});
    app.Get<Audio>().PlayShort(sound, AssetGroups::UIType::BATTLE);
}
