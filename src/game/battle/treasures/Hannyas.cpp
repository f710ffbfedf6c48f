#include "game/battle/treasures/Hannyas.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/fighters/Treasures.h"
#include "game/data/TreasureIds.h"

static constexpr float radius = 1.7f, height = 0.8f;

Hannyas::Hannyas(Object& object, Character& owner)
    : NetComponent(object), owner(owner), treasures(*object.Find<Treasures>()) {}

std::size_t Hannyas::Count() const {
    return !treasures.Has(TreasureId::AngryMasks) ? 0
           : treasures.Has(TreasureId::FourMasks) ? maxMasks
                                                  : 2;
}

float Hannyas::Size() const {
    return treasures.Has(TreasureId::BigMasks) ? treasures.PickByOwner(1, 1.2f)
                                               : treasures.PickByOwner(0.7f, 0.9f);
}

float Hannyas::YawOf(std::size_t mask) const {
    return angle +
           360 * static_cast<float>(mask) / static_cast<float>(std::max<std::size_t>(Count(), 1)) -
           90;
}

glm::vec3 Hannyas::PlaceOf(std::size_t mask) const {
    const float at = glm::radians(YawOf(mask) + 90);
    return owner.transform.WorldPosition() +
           owner.transform.scale.x *
               glm::vec3(radius * std::sin(at), height, radius * std::cos(at));
}

bool Hannyas::IsOnCooldown(std::size_t mask) const {
    return app.loop.clock.time < cooldownEndsAt[mask];
}

void Hannyas::Update() {
    if (Count() == 0) return;
    const float speed = owner.attribute.final.attackSpeed * 30 + 60;  // degrees a second
    angle = std::remainder(angle - speed * static_cast<float>(app.loop.clock.Delta()), 360.0f);
    if (!session.IsServer() || owner.IsDead()) return;
    for (std::size_t mask = 0; mask < Count(); ++mask)
        if (!IsOnCooldown(mask)) Bite(mask);
}

void Hannyas::Bite(std::size_t mask) {
    const AttackOrigin mouth(PlaceOf(mask), 0);
    bool hasBitten = false;
    for (Character* foe : FoesOf(owner)) {
        if (!IsInCircle(mouth, *foe, Size() / 2)) continue;
        owner.ServerDamage(*foe, owner.IsPlayer() ? AttackType::HANNYA : AttackType::ENEMYHANNYA);
        hasBitten = true;
    }
    if (!hasBitten) return;
    if (!session.IsHost()) HandleBite(static_cast<std::int32_t>(mask), angle);
    BiteClientRpc(static_cast<std::int32_t>(mask), angle);
}

// Starts the mask's cooldown. The masks on clients also take over the server's angle.
void Hannyas::HandleBite(std::int32_t mask, float ringAngle) {
    static constexpr double rest = 1;  // second
    angle = ringAngle;
    cooldownEndsAt[static_cast<std::size_t>(mask) % maxMasks] = app.loop.clock.time + rest;
    foeBitten.Emit();
}
