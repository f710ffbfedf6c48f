#include "game/battle/snowballs/view/SnowballerView.h"

#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/battle/rooms/Level.h"

static constexpr auto battleSounds = AssetGroups::UIType::BATTLE;

SnowballerView::SnowballerView(Object& object)
    : Component(object), snowballer(*object.Find<Snowballer>()) {
    object.Find<WeaponCharacter>()->AddRPG();
    for (int i = 0; i < Snowballer::maxEnvelopes; ++i)
        snowballer.localEnvelopes[i].Watch(
            *this, [this, i](const Envelope& now) { ShowEnvelope(i, now); });
    snowballer.picked.Watch(*this, [this](std::int32_t) { ShowPicked(); });
    snowballer.thrown.Listen(*this, [this](HongbaoType ability) { ShowThrow(ability); });
    snowballer.fireworkLaunched.Listen(
        *this, [](Firework& firework) { firework.object.Add<FireworkView>(); });
    snowballer.catThrown.Listen(*this, [this](const CatThrow& cat) {
        app.Get<Fighters>().level->object.AddChild("dancingCat").Add<CatView>(cat);
    });
    object.Find<Animator>()->eventFired.Listen(
        *this, [this](const ClipEvent& event) { OnClipEvent(event); });
}

void SnowballerView::ShowEnvelope(int slot, const Envelope& now) {
    constexpr float height = 1.8f;
    if (envelopeViews[slot]) envelopeViews[slot]->FlyTo(*object.Find<Transform>());
    envelopeViews[slot] = {};
    if (now.number == 0) return ShowPicked();
    Object& envelope = app.Get<Fighters>().level->object.AddChild("Hongbao");
    envelopeViews[slot] = envelope.Add<EnvelopeView>(glm::vec3(now.x, height, now.z));
}

void SnowballerView::ShowPicked() {
    const std::int32_t count = snowballer.GetPickedCount();
    if (auto& bar = object.Find<HealthView>()->statusBar; bar && count > shownCount)
        bar->ShowTreasure(static_cast<int>(snowballer.AbilityAt(count - 1)), true);
    shownCount = count;
    TakeBall();
}

void SnowballerView::OnClipEvent(const ClipEvent& event) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (event.handler == "RPGShowChild" && weapons.weaponRpg) weapons.weaponRpg->ShowProjectile();
    if (event.handler != "AudioThrow") return;
    const HongbaoType next = snowballer.NextAbility();
    if (next == HongbaoType::SNOWBALLBIG)
        app.Get<Audio>().PlayMedium("wind3", false, battleSounds);
    else
        app.Get<Audio>().PlayShort(next == HongbaoType::FIREWORK ? "fire19" : "wind2",
                                   battleSounds);
}

// Removes the thrown object from the player's hand.
void SnowballerView::ShowThrow(HongbaoType ability) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (ability != HongbaoType::RPG) return TakeBall();
    if (weapons.weaponRpg) weapons.weaponRpg->HideProjectile();
}

// Puts the next snowball into the player's hand. It is visible when the player takes aim.
void SnowballerView::TakeBall() {
    object.Find<WeaponCharacter>()->TakeSnowBall(snowballer.NextAbility() ==
                                                 HongbaoType::SNOWBALLBIG);
}
