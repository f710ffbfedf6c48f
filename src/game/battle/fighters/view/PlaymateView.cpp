#include "game/battle/fighters/view/PlaymateView.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/data/NPCs.h"

static constexpr float comesDown = 2.2f;  // units by which the cloud cat comes down to the player

static float YawTowards(const Transform& from, const Transform& to) {
    const glm::vec3 way = to.WorldPosition() - from.WorldPosition();
    return glm::degrees(std::atan2(way.x, way.z));
}

PlaymateView::PlaymateView(Object& object, Object& animal, const Player& player)
    : Component(object),
      animal(animal),
      transform(*animal.Find<Transform>()),
      yaw(transform.Yaw()),
      yawToPlayer(YawTowards(transform, player.transform)) {
    PersonOf(animal)->id == NPCData::Corgi ? PlayCorgi() : PlayCatCloud();
}

void PlaymateView::PlayCorgi() {
    static constexpr double seconds = 4;
    if (auto* animator = animal.Find<Animator>()) animator->Set("play", 1);
    app.loop.Delay(*this, seconds, [this] {
        Thank("dog1");
        object.Destroy();
    });
}

// The cat comes down, smiles while the player pats it, and returns to its place in the sky.
void PlaymateView::PlayCatCloud() {
    static constexpr double smilesAfter = 0.3, leavesAfter = 2.5, moves = 0.5;
    auto& figure = *animal.Find<ModelRenderer>();
    auto& models = app.Get<Models>();
    LowerAndTurn(yawToPlayer, comesDown);
    app.loop.Delay(*this, smilesAfter,
                   [&figure, smile = models.Get(Models::Character, "505Smile")] {
                       if (smile) figure.SetShape(smile);
                   });
    app.loop.Delay(*this, leavesAfter, [this, &figure, own = figure.GetShape()] {
        figure.SetShape(own);
        Thank("cat2");
        LowerAndTurn(yaw, 0);
    });
    app.loop.Delay(*this, leavesAfter + moves, [this] { object.Destroy(); });
}

void PlaymateView::LowerAndTurn(float toYaw, float below) {
    static constexpr double seconds = 0.5;
    const float fromYaw = transform.Yaw(), way = std::remainder(toYaw - fromYaw, 360.0f);
    // Moves only the model. The position of the object must not change, because players start the
    // dialogue there.
    auto& figure = *animal.Find<ModelRenderer>();
    Change<float>(app.loop, *this, figure.lift.y, -below, seconds,
                  [&figure](float now) { figure.lift.y = now; });
    Change<float>(app.loop, *this, fromYaw, fromYaw + way, seconds,
                  [this](float now) { transform.SetYaw(now); });
}

void PlaymateView::Thank(const char* sound) {
    PlayEffect(animal, "HeartBurst", {0, 1.5f, 0});
    app.Get<Audio>().PlayShort(sound, AssetGroups::UIType::BATTLE);
}
