#include "game/battle/snowballs/view/SnowballerView.h"

#include "engine/anim/Animator.h"
#include "engine/anim/StateMachine.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/battle/rooms/Level.h"

static constexpr auto battleSounds = AssetGroups::UIType::BATTLE;

SnowballerView::SnowballerView(Object& object)
    : Component(object), snowballer(*object.Find<Snowballer>()) {
    object.Find<WeaponCharacter>()->AddRocketLauncher();
    for (int i = 0; i < Snowballer::maxEnvelopes; ++i)
        snowballer.visibleEnvelopes[i].Watch(
            *this, [this, i](const Envelope& newEnvelope) { ShowEnvelope(i, newEnvelope); });
    snowballer.confirmedEnvelopeCount.Watch(*this, [this](std::int32_t) { ShowPickedAbility(); });
    snowballer.throwPerformed.Listen(
        *this, [this](HongbaoType ability) { UpdateHandAfterThrow(ability); });
    snowballer.fireworkLaunched.Listen(
        *this, [](Firework& firework) { firework.object.Add<FireworkView>(); });
    snowballer.catThrown.Listen(*this, [this](const CatThrow& cat) {
        app.Get<Fighters>().level->object.AddChild("dancingCat").Add<CatView>(cat);
    });
    object.Find<Animator>()->clipEventFired.Listen(
        *this, [this](const ClipEvent& event) { OnClipEvent(event); });
}

void SnowballerView::ShowEnvelope(int slot, const Envelope& newEnvelope) {
    constexpr float height = 1.8f;
    if (envelopeViews[slot]) envelopeViews[slot]->FlyToPlayer(*object.Find<Transform>());
    envelopeViews[slot] = {};
    if (newEnvelope.number == 0) return ShowPickedAbility();
    Object& envelope = app.Get<Fighters>().level->object.AddChild("Hongbao");
    envelopeViews[slot] =
        envelope.Add<EnvelopeView>(glm::vec3(newEnvelope.x, height, newEnvelope.z));
}

void SnowballerView::ShowPickedAbility() {
    const std::int32_t count = snowballer.GetPickedEnvelopeCount();
    if (auto& bar = object.Find<HealthView>()->statusBar; bar && count > shownAbilityCount)
        bar->ShowTreasure(static_cast<int>(snowballer.GetAbilityOfEnvelope(count - 1)), true);
    shownAbilityCount = count;
    PutSnowballInHand();
}

void SnowballerView::OnClipEvent(const ClipEvent& event) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (event.handler == "RPGShowChild" && weapons.rocketLauncher)
        weapons.rocketLauncher->ShowProjectile();
    if (event.handler != "AudioThrow") return;
    const HongbaoType nextAbility = snowballer.GetNextAbility();
    if (nextAbility == HongbaoType::SNOWBALLBIG)
        app.Get<Audio>().PlayMedium("wind3", false, battleSounds);
    else
        app.Get<Audio>().PlayShort(nextAbility == HongbaoType::FIREWORK ? "fire19" : "wind2",
                                   battleSounds);
}

void SnowballerView::UpdateHandAfterThrow(HongbaoType ability) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (ability != HongbaoType::RPG) return PutSnowballInHand();
    if (weapons.rocketLauncher) weapons.rocketLauncher->HideProjectile();
}

// Puts the next snowball into the player's hand. It is visible when the player takes aim.
void SnowballerView::PutSnowballInHand() {
    object.Find<WeaponCharacter>()->HoldSnowBall(snowballer.GetNextAbility() ==
                                                 HongbaoType::SNOWBALLBIG);
}
