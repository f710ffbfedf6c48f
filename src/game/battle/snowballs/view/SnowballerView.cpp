#include "game/battle/snowballs/view/SnowballerView.h"

#include "engine/screen/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/battle/rooms/Level.h"

static constexpr auto group = AssetGroups::UIType::BATTLE;

SnowballerView::SnowballerView(Object& object)
    : Component(object), snowballer(*object.Find<Snowballer>()) {
    object.Find<WeaponCharacter>()->AddRPG();
    for (int i = 0; i < Snowballer::mostEnvelopes; ++i)
        snowballer.envelopes[i].Watch(*this, [this, i](const Envelope& now) { Lay(i, now); });
    snowballer.picked.Watch(*this, [this](std::int32_t) { ShowPicked(); });
    snowballer.thrown.Listen(*this, [this](HongbaoType ability) { ShowThrow(ability); });
    snowballer.launched.Listen(*this,
                               [](Firework& firework) { firework.object.Add<FireworkView>(); });
    snowballer.released.Listen(*this, [this](const CatThrow& cat) {
        app.Get<Fighters>().level->object.AddChild("dancingCat").Add<CatView>(cat);
    });
    object.Find<Animator>()->called.Listen(*this, [this](const ClipEvent& event) { Call(event); });
}

void SnowballerView::Lay(int slot, const Envelope& now) {
    constexpr float height = 1.8f;
    if (lying[slot]) lying[slot]->Hide(*object.Find<Transform>());
    lying[slot] = {};
    if (now.number == 0) return ShowPicked();
    Object& envelope = app.Get<Fighters>().level->object.AddChild("Hongbao");
    lying[slot] = envelope.Add<EnvelopeView>(glm::vec3(now.x, height, now.z));
}

void SnowballerView::ShowPicked() {
    const std::int32_t count = snowballer.Picked();
    if (auto& bar = object.Find<HealthView>()->statusBar; bar && count > shown)
        bar->ShowTreasure(static_cast<int>(snowballer.AbilityAt(count - 1)), true);
    shown = count;
    TakeBall();
}

void SnowballerView::Call(const ClipEvent& event) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (event.handler == "RPGShowChild" && weapons.weaponRpg) weapons.weaponRpg->ShowProjectile();
    if (event.handler != "AudioThrow") return;
    const HongbaoType next = snowballer.NextAbility();
    if (next == HongbaoType::SNOWBALLBIG)
        app.Get<Audio>().PlayMedium("wind3", false, group);
    else
        app.Get<Audio>().PlayShort(next == HongbaoType::FIREWORK ? "fire19" : "wind2", group);
}

// What was in its hand is on its way.
void SnowballerView::ShowThrow(HongbaoType ability) {
    auto& weapons = *object.Find<WeaponCharacter>();
    if (ability != HongbaoType::RPG) return TakeBall();
    if (weapons.weaponRpg) weapons.weaponRpg->HideProjectile();
}

// The next one, which it holds once it takes aim.
void SnowballerView::TakeBall() {
    object.Find<WeaponCharacter>()->TakeSnowBall(snowballer.NextAbility() ==
                                                 HongbaoType::SNOWBALLBIG);
}
