#include "game/battle/fighters/view/HeartView.h"

#include "engine/core/App.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"

static constexpr auto battleSounds = AssetGroups::UIType::BATTLE;
// `speed` in units per second, `turnSpeed` in degrees per frame, `height` in units
static constexpr float speed = 6, turnSpeed = 2, height = 1.1f;
static constexpr double maxFlightSeconds = 2;

static Transform& AddTransformInFrontOf(Object& object, const Transform& sender) {
    auto& transform =
        object.Add<Transform>(sender.WorldPosition() + sender.Forward() + glm::vec3(0, height, 0));
    transform.SetYaw(sender.Yaw());
    return transform;
}

HeartView::HeartView(Object& object, const Player& sender)
    : Component(object),
      target(sender.Companion()),
      transform(AddTransformInFrontOf(object, sender.transform)),
      effect(PlayEffect(object, "Heart", {})),
      heartBurstsAt(app.loop.clock.time + maxFlightSeconds) {
    app.Get<Audio>().PlayShort("staff1", battleSounds);
}

void HeartView::Update() {
    const float step = speed * static_cast<float>(app.loop.clock.DeltaTime());
    if (target) RotateToFollow(transform, target->transform, turnSpeed);
    transform.position += step * transform.Forward();
    if (effect) effect->effectState.velocity = speed * transform.Forward();
    const bool hasArrived =
        target &&
        glm::distance(glm::vec2(transform.position.x, transform.position.z),
                      glm::vec2(target->transform.position.x, target->transform.position.z)) <
            1 + target->GetBodyRadius();
    if (hasArrived || app.loop.clock.time >= heartBurstsAt) Burst();
}

void HeartView::Burst() {
    PlayEffect(*object.parent, "HeartBurst", transform.position);
    app.Get<Audio>().PlayShort("ice5", battleSounds);
    object.Destroy();
}
