#include "game/battle/fighters/view/HitView.h"

#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/view/BodyEffects.h"
#include "game/battle/fighters/view/Slash.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/view/CameraManager.h"

static constexpr double sparkDelay = 0.2;
static constexpr float sparkHeight = 0.88f, sparkReach = 0.8f;
static constexpr glm::vec3 enemyFlash(1, 1, 0.94f), playerFlash(1, 0.25f, 0.3f);

HitView::HitView(Object& object) : Component(object), fighters(app.Get<Fighters>()) {
    fighters.hitLanded.Listen(*this, [this](const HitInfo& hit) { Show(hit); });
}

void HitView::Show(const HitInfo& hit) {
    const auto& [attacker, defender, type] = hit;
    ShowLightAndBlood(defender, attacker.transform.WorldPosition());
    if (!attacker.IsPlayer()) return;
    const AttackTraits traits = GetAttackTraits(type);
    if (!traits.isPetAttack && !traits.isSummonAttack && attacker.net.IsOwnedLocally())
        app.Get<CameraManager>().Shake(traits.isCritical ? CameraManager::ShakeType::VeryStrong
                                                         : CameraManager::ShakeType::Strong);
    if (!traits.isMeleeAttack) return;
    ShowFreezeFrame(hit);
    app.loop.Delay(defender, sparkDelay,
                   [this, player = WeakRef(attacker), enemy = WeakRef(defender)] {
                       if (player) ShowSpark(*player, *enemy);
                   });
}

static float GetYaw(glm::vec3 direction) {
    return glm::degrees(std::atan2(direction.x, direction.z));
}

static float GetYawBetween(const Character& from, const Character& to) {
    return GetYaw(to.transform.WorldPosition() - from.transform.WorldPosition());
}

void ShowLightAndBlood(Character& defender, glm::vec3 from) {
    const glm::vec3 position = defender.transform.WorldPosition();
    if (auto* bodyEffects = defender.object.Find<BodyEffects>())
        bodyEffects->FlashBody(defender.IsPlayer() ? playerFlash : enemyFlash);
    PlayEffect(defender.fighters.level->object, "Blood", position, GetYaw(position - from));
    if (defender.IsPlayer())
        defender.app.Get<Audio>().PlayShort("hurt", AssetGroups::UIType::BATTLE);
}

// Pauses the visual trail of the attacker's weapon and shows the impact on the defender.
void HitView::ShowFreezeFrame(const HitInfo& hit) {
    const bool isCritical = hit.type == AttackType::CRITICAL;
    const double seconds = isCritical ? 0.3 : 0.2;
    auto* bodyEffects = hit.defender.object.Find<BodyEffects>();
    if (bodyEffects) bodyEffects->SquashBody(isCritical ? 0.3f : 0.2f, seconds);
    if (bodyEffects && hit.attacker.net.IsOwnedLocally())
        bodyEffects->JoltBody(isCritical ? 0.2f : 0.1f, seconds);
    if (const Object* slashObject = hit.attacker.object.Child("Slash"))
        slashObject->Find<Slash>()->Freeze(seconds);
}

void HitView::ShowSpark(const Character& player, const Character& defender) {
    const glm::vec3 from = player.transform.WorldPosition();
    glm::vec3 position = defender.transform.WorldPosition();
    const float reach = sparkReach * player.attribute.final.attackRange;
    if (!IsWithinDistance(position - from, reach))
        position = GetPointTowards(from, position, reach);
    PlayEffect(fighters.level->object, "SparkParticle", position + glm::vec3(0, sparkHeight, 0),
               GetYawBetween(defender, player));
}
