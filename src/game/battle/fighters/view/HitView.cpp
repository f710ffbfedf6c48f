#include "game/battle/fighters/view/HitView.h"

#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/view/BodyEffects.h"
#include "game/battle/fighters/view/Slash.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/view/CameraManager.h"

static constexpr double sparkDelay = 0.2;
static constexpr float sparkHeight = 0.88f, sparkReach = 0.8f;
static constexpr glm::vec3 foeFlash(1, 1, 0.94f), playerFlash(1, 0.25f, 0.3f);

HitView::HitView(Object& object) : Component(object), fighters(app.Get<Fighters>()) {
    fighters.hitLanded.Listen(*this, [this](const HitInfo& blow) { Show(blow); });
}

void HitView::Show(const HitInfo& blow) {
    const auto& [attacker, defender, type] = blow;
    ShowLightAndBlood(defender, attacker.transform.WorldPosition());
    if (!attacker.IsPlayer()) return;
    const AttackTraits traits = TraitsOf(type);
    if (!traits.pet && !traits.summon && attacker.net.IsOwnedLocally())
        app.Get<CameraManager>().Shake(traits.critical ? CameraManager::ShakeType::VeryStrong
                                                       : CameraManager::ShakeType::Strong);
    if (!traits.blade) return;
    ShowFreezeFrame(blow);
    app.loop.Delay(defender, sparkDelay,
                   [this, player = WeakRef(attacker), foe = WeakRef(defender)] {
                       if (player) ShowSpark(*player, *foe);
                   });
}

static float YawOf(glm::vec3 way) { return glm::degrees(std::atan2(way.x, way.z)); }

static float YawBetween(const Character& from, const Character& to) {
    return YawOf(to.transform.WorldPosition() - from.transform.WorldPosition());
}

void ShowLightAndBlood(Character& defender, glm::vec3 from) {
    const glm::vec3 place = defender.transform.WorldPosition();
    if (auto* shine = defender.object.Find<BodyEffects>())
        shine->Flash(defender.IsPlayer() ? playerFlash : foeFlash);
    PlayEffect(defender.fighters.level->object, "Blood", place, YawOf(place - from));
    if (defender.IsPlayer())
        defender.app.Get<Audio>().PlayShort("hurt", AssetGroups::UIType::BATTLE);
}

// Pauses the visual trail of the attacker's weapon and shows the impact on the defender. The pause
// of the attacker's animation is part of the game rules, not of this view.
void HitView::ShowFreezeFrame(const HitInfo& blow) {
    const bool isCritical = blow.type == AttackType::CRITICAL;
    const double seconds = isCritical ? 0.3 : 0.2;
    auto* shine = blow.defender.object.Find<BodyEffects>();
    if (shine) shine->Squash(isCritical ? 0.3f : 0.2f, seconds);
    if (shine && blow.attacker.net.IsOwnedLocally()) shine->Jolt(isCritical ? 0.2f : 0.1f, seconds);
    if (const Object* trail = blow.attacker.object.Child("Slash"))
        trail->Find<Slash>()->Freeze(seconds);
}

void HitView::ShowSpark(const Character& player, const Character& defender) {
    const glm::vec3 from = player.transform.WorldPosition();
    glm::vec3 place = defender.transform.WorldPosition();
    const float reach = sparkReach * player.attribute.final.attackRange;
    if (!InDistance(place - from, reach)) place = GetPoint(from, place, reach);
    PlayEffect(fighters.level->object, "SparkParticle", place + glm::vec3(0, sparkHeight, 0),
               YawBetween(defender, player));
}
