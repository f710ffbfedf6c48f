#include "game/battle/fighters/Hannyas.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/fighters/Treasures.h"
#include "game/data/TreasureIds.h"

static constexpr float circleRadius = 1.7f, circleHeight = 0.8f;

Hannyas::Hannyas(Object& object, Character& owner)
    : NetComponent(object), owner(owner), treasures(*object.Find<Treasures>()) {}

std::size_t Hannyas::GetMaskCount() const {
    return !treasures.OwnsTreasure(TreasureId::AngryMasks) ? 0
           : treasures.OwnsTreasure(TreasureId::FourMasks) ? maxMasks
                                                           : 2;
}

float Hannyas::GetMaskSize() const {
    return treasures.OwnsTreasure(TreasureId::BigMasks)
               ? treasures.ChooseForPlayerOrBoss(1, 1.2f)
               : treasures.ChooseForPlayerOrBoss(0.7f, 0.9f);
}

float Hannyas::GetMaskYaw(std::size_t maskIndex) const {
    return maskCircleAngle +
           360 * static_cast<float>(maskIndex) /
               static_cast<float>(std::max<std::size_t>(GetMaskCount(), 1)) -
           90;
}

glm::vec3 Hannyas::GetMaskPosition(std::size_t maskIndex) const {
    const float maskAngle = glm::radians(GetMaskYaw(maskIndex) + 90);
    return owner.transform.WorldPosition() +
           owner.transform.scale.x * glm::vec3(circleRadius * std::sin(maskAngle), circleHeight,
                                               circleRadius * std::cos(maskAngle));
}

bool Hannyas::IsMaskOnCooldown(std::size_t maskIndex) const {
    return app.loop.clock.time < maskCooldownEndsAt[maskIndex];
}

void Hannyas::Update() {
    if (GetMaskCount() == 0) return;
    const float speed = owner.attribute.final.attackSpeed * 30 + 60;  // degrees a second
    maskCircleAngle = std::remainder(
        maskCircleAngle - speed * static_cast<float>(app.loop.clock.DeltaTime()), 360.0f);
    if (!session.IsServer() || owner.IsDead()) return;
    for (std::size_t maskIndex = 0; maskIndex < GetMaskCount(); ++maskIndex)
        if (!IsMaskOnCooldown(maskIndex)) BiteEnemiesTouchingMask(maskIndex);
}

void Hannyas::BiteEnemiesTouchingMask(std::size_t maskIndex) {
    const AttackOrigin origin(GetMaskPosition(maskIndex), 0);
    bool hasBitten = false;
    for (Character* foe : GetFoes(owner)) {
        if (!IsInCircle(origin, *foe, GetMaskSize() / 2)) continue;
        owner.ServerDamage(*foe, owner.IsPlayer() ? AttackType::HANNYA : AttackType::ENEMYHANNYA);
        hasBitten = true;
    }
    if (!hasBitten) return;
    if (!session.IsHost()) HandleMaskBite(static_cast<std::int32_t>(maskIndex), maskCircleAngle);
    MaskBiteClientRpc(static_cast<std::int32_t>(maskIndex), maskCircleAngle);
}

void Hannyas::HandleMaskBite(std::int32_t maskIndex, float newCircleAngle) {
    static constexpr double cooldownSeconds = 1;
    maskCircleAngle = newCircleAngle;
    maskCooldownEndsAt[static_cast<std::size_t>(maskIndex) % maxMasks] =
        app.loop.clock.time + cooldownSeconds;
    foeBitten.Emit();
}
