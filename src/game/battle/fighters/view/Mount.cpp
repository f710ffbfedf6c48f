#include "game/battle/fighters/view/Mount.h"

#include "engine/anim/StateMachines.h"
#include "engine/core/Easing.h"
#include "engine/screen/3d/Models.h"
#include "game/battle/fighters/Anim.h"
#include "game/battle/fighters/Character.h"

// Position of the rider's hips above the feet. The hips are placed on the saddle.
static constexpr glm::vec3 hipOffset(0, 0.34f, 0);
static constexpr double growSeconds = 0.15;

static const char* GetModelName(MountType type) {
    switch (type) {
        case MountType::HORSE:
            return "Horse";
        case MountType::CATCLOUD:
            return "CatCloud";
        case MountType::HEN:
            return "Hen";
        default:
            return "wolf";
    }
}

Mount::Mount(Object& object, Character& owner, MountType type)
    : Component(object),
      owner(owner),
      riderRenderer(owner.object.Find<ModelRenderer>()),
      animator(object.Add<Animator>(app.Get<StateMachines>().Get("mount"))),
      figure(
          object.Add<ModelRenderer>(app.Get<Models>().Get(Models::Character, GetModelName(type)))),
      transform(*object.Find<Transform>()),
      shownMountScale(transform.scale.x) {
    figure.isVisibleBehindProps = owner.IsPlayer();
}

Mount::~Mount() {
    if (riderRenderer) riderRenderer->offset = {};
}

void Mount::Update() {
    animator.Set("isWalking", owner.anim.IsWalking());
    animator.Set("multiSpeed", owner.anim.SpeedMultiplier());
    animator.speed = owner.HasLostControl() && owner.IsDead() ? 0 : 1;
}

void Mount::LateUpdate() {
    const glm::vec3 seat = figure.GetBoneSocket("seat").Find<Transform>()->position;
    if (riderRenderer) riderRenderer->offset = (seat - hipOffset) * transform.scale.x;
}

void Mount::Visible(bool isVisible) {
    app.loop.Stop(scaleTween);
    scaleTween =
        AnimateValue<float>(app.loop, *this, transform.scale.x, isVisible ? shownMountScale : 0,
                            growSeconds, [this](float now) { transform.scale = glm::vec3(now); });
}
