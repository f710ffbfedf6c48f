#include "game/battle/treasures/view/TreasuresView.h"

#include <algorithm>

#include "engine/anim/StateMachine.h"
#include "engine/core/Easing.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Pets.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/ToyNet.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/Style.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/battle/treasures/view/HannyasView.h"
#include "game/battle/treasures/view/SummonView.h"
#include "game/data/Tables.h"
#include "game/data/TreasureIds.h"
#include "game/data/TreasureRows.h"

static constexpr double growSeconds = 1;  // how long a new pet takes to reach its full size
static constexpr auto fishmanCostume = static_cast<std::int32_t>(StyleType::FISHMANFRIEND);
static constexpr auto turkeyCostume = static_cast<std::int32_t>(StyleType::TURKEY);

TreasuresView::TreasuresView(Object& object)
    : Component(object),
      fighter(*object.Find<Character>()),
      treasures(*object.Find<Treasures>()),
      pets(*object.Find<Pets>()),
      dressedFigure(*object.Find<DressedFigure>()) {}

void TreasuresView::Start() {
    treasures.summons.summonCreated.Listen(*this,
                                           [](Summon& summon) { summon.object.Add<SummonView>(); });
    for (const WeakRef<Pet>& pet : pets.listPets) ShowPet(*pet);
    pets.petAdded.Listen(*this, [this](Pet& pet) { ShowPet(pet); });
}

void TreasuresView::Update() {
    if (wings) UpdateWings();
    UpdateSizesOfPets();
    if (!app.loop.clock.IsEveryFifthFrame()) return;
    if (const TreasureVisuals now = ComputeTreasureVisuals(); now != treasureVisuals)
        ApplyTreasureVisuals(now);
}

TreasuresView::TreasureVisuals TreasuresView::ComputeTreasureVisuals() const {
    const Treasures& ownTreasures = treasures;
    const auto hasCategory = [&](TreasureCategory category) {
        return std::ranges::any_of(ownTreasures.state.treasureList, [&](std::int32_t id) {
            return app.Get<Tables>().GetTreasure(id).category == category;
        });
    };
    TreasureVisuals newState{
        .hasBurningWeapon = hasCategory(TreasureCategory::ENCHANT),
        .hasThunderBlade = hasCategory(TreasureCategory::WEAPONLEFT),
        .hasNothungSword = hasCategory(TreasureCategory::WEAPONRIGHT),
        .hasMasks = hasCategory(TreasureCategory::SURROUNDING),
        .hasHalo = ownTreasures.OwnsTreasure(TreasureId::SuitOfHalo),
        .hasWings = ownTreasures.OwnsTreasure(TreasureId::SuitOfWings),
        .hasShieldBubble = treasures.state.GetNumberStoredByTreasure(TreasureId::BubbleCloud) != 0,
        .bananaRipeness = ownTreasures.OwnsTreasure(TreasureId::GoldenBanana) ? 4
                          : ownTreasures.OwnsTreasure(TreasureId::BananaPeel) ? 3
                          : ownTreasures.OwnsTreasure(TreasureId::RipeBanana) ? 2
                                                                              : 1};
    const Player* companion = treasures.Companion();
    newState.hasCircleEffect = companion && companion->treasures.OwnsTreasure(fishmanCostume);
    if (newState.hasCircleEffect) newState.costume = fishmanCostume;
    for (const std::int32_t id : ownTreasures.state.treasureList) {
        const TreasureCategory category = app.Get<Tables>().GetTreasure(id).category;
        const bool isForCompanion = category == TreasureCategory::TRANSFORMFRIEND;
        // Some treasures give a costume to the owner's companion. The PlayerBoss has no companion,
        // so it wears this costume itself.
        if (category == TreasureCategory::TRANSFORM || (isForCompanion && ownTreasures.IsBoss()))
            newState.costume = id;
    }
    const auto* player = object.Find<Player>();
    if (player && player->toyNet.hasTurkeyCostume.Get()) newState.costume = turkeyCostume;
    const Treasures* giver = companion ? &companion->treasures : &treasures;
    newState.isDoctor =
        newState.costume == fishmanCostume && giver->OwnsTreasure(TreasureId::FishmanDoctor);
    return newState;
}

void TreasuresView::ApplyTreasureVisuals(const TreasureVisuals& newState) {
    if (newState.costume != treasureVisuals.costume ||
        newState.isDoctor != treasureVisuals.isDoctor) {
        ApplyCostume(newState);
        // The new costume has new weapons, which need the burning effect again.
        treasureVisuals.hasBurningWeapon = false;
    }
    if ((newState.hasCircleEffect || newState.costume == fishmanCostume) && !circle)
        circle = PlayEffect(object, "FishmanCircle", {});
    if (newState.hasBurningWeapon && !treasureVisuals.hasBurningWeapon)
        dressedFigure.weapons.Enchant();
    if (newState.hasThunderBlade) dressedFigure.weapons.AddWeaponLeft();
    if (newState.hasNothungSword) dressedFigure.weapons.AddWeaponRight2();
    if (newState.hasMasks && !treasureVisuals.hasMasks)
        fighter.fighters.object.AddChild("Hannyas").Add<HannyasView>(fighter);
    if (newState.hasHalo && !treasureVisuals.hasHalo) PlayEffect(object, "HaloEmperor", {});
    if (newState.hasWings && !wings) {
        Object& wingsObject = object.AddChild("ValkyrjaWing");
        wings = wingsObject.Add<Transform>();
        wings->scale = glm::vec3(0);
        wingsObject.Add<ModelRenderer>(app.Get<Models>().Get(Models::Effect, "ValkyrjaWing"));
    }
    if (newState.hasShieldBubble != treasureVisuals.hasShieldBubble)
        ShowShieldBubble(newState.hasShieldBubble);
    if (newState.bananaRipeness != treasureVisuals.bananaRipeness)
        for (const WeakRef<Pet>& pet : pets.listPets)
            if (pet->type == PetType::BANANA) SetBananaRipeness(*pet, newState.bananaRipeness);
    treasureVisuals = newState;
}

// Places the wings on the fighter's back, higher on a mount.
void TreasuresView::UpdateWings() {
    static constexpr float approachFactor = 0.15f;  // fraction of the remaining distance per frame
    const float size = 0.6f + 0.1f * static_cast<float>(treasures.state.GetNumberStoredByTreasure(
                                         TreasureId::SuitOfWings));
    const bool isRiding = dressedFigure.figure.offset.y > 0.4f;
    const glm::vec3 targetPosition(0, isRiding ? 1.5f : 0.6f, -0.2f);
    wings->position += approachFactor * (targetPosition - wings->position);
    wings->scale += approachFactor * (glm::vec3(size) - wings->scale);
}

void TreasuresView::ApplyCostume(const TreasureVisuals& newState) {
    if (newState.costume == 0) return;
    ChangeCostume(fighter, static_cast<StyleType>(newState.costume), newState.isDoctor);
}

// Scales the pets: new ones grow, and all of them shrink and grow with their owner when it changes
// rooms.
void TreasuresView::UpdateSizesOfPets() {
    const float baseScale = treasures.IsBoss() ? 0.8f : 1;
    const float visibleScale =
        baseScale * fighter.transform.scale.x / object.Find<Animator>()->stateMachine.scale;
    if (treasures.IsBoss() && fighter.IsDead()) {
        for (const WeakRef<Pet>& pet : pets.listPets)
            pet->object.Find<Transform>()->scale *= glm::vec3(0.93f);
        return;
    }
    for (std::size_t i = 0; i < pets.listPets.size(); ++i) {
        const double growProgress = (app.loop.clock.time - petsAddedAt[i]) / growSeconds;
        pets.listPets[i]->object.Find<Transform>()->scale =
            glm::vec3(visibleScale * static_cast<float>(EaseOut(std::min(growProgress, 1.0))));
    }
}

void TreasuresView::ShowPet(Pet& pet) {
    static constexpr double soundDelay = 0.4;
    auto& modelRenderer =
        pet.object.Add<ModelRenderer>(app.Get<Models>().Get(Models::Character, pet.object.name));
    modelRenderer.isVisibleBehindProps = fighter.IsPlayer();
    petsAddedAt.push_back(app.loop.clock.time);
    // all pets of the PlayerBoss appear at once, so only the first one plays the sound
    if (fighter.IsPlayer() || petsAddedAt.size() == 1)
        app.loop.Delay(pet, soundDelay, [&app = app] {
            app.Get<Audio>().PlayShort("wind4", AssetGroups::UIType::BATTLE);
        });
    if (pet.type == PetType::BANANA && treasureVisuals.bananaRipeness > 1)
        SetBananaRipeness(pet, treasureVisuals.bananaRipeness);
    if (pet.type == PetType::CLOUD)  // a new cloud pet shows how it blows bubbles
        app.loop.Delay(pet, growSeconds,
                       [&pet] { pet.object.Find<Animator>()->Set("attacking", 1); });
}

void TreasuresView::SetBananaRipeness(Pet& banana, int ripeness) {
    auto model = app.Get<Models>().Get(Models::Character, "Banana" + std::to_string(ripeness));
    if (model) banana.object.Find<ModelRenderer>()->SetModel(model);
    if (sparkleEffect) sparkleEffect->object.Destroy();
    if (ripeness == 3) sparkleEffect = PlayEffect(banana.object, "BananaShine", {});
}

void TreasuresView::ShowShieldBubble(bool isVisible) {
    const bool hasBurst = shieldBubbleEffect && !isVisible;
    if (shieldBubbleEffect) shieldBubbleEffect->object.Destroy();
    shieldBubbleEffect = isVisible ? PlayEffect(object, "bubbleCloud", {}) : nullptr;
    if (isVisible) app.Get<Audio>().PlayMedium("store", false, AssetGroups::UIType::ALL);
    if (!hasBurst || fighter.IsDead()) return;
    PlayEffect(object, "bubbleCloudBurst", {});
    object.Find<HealthView>()->ShowHealthChange(0, NumberType::HURT, 0);
}
