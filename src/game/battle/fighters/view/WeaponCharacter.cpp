/*
 * Hangs weapon models on the bones of a figure and switches between them. The Add methods create
 * the models and keep weak references to them; Show then decides from a WeaponShowType which of
 * them are active, and ShowForAttack picks that value for an attack. AddWeaponEquip stores the
 * weapon type, which AddWeaponLeft, AddWeaponRight2 and Show read, so it has to run before them.
 * Equipped weapons appear and vanish at once, whereas Nothung and the rocket launcher change size
 * in a short animation.
 */
#include "game/battle/fighters/view/WeaponCharacter.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/view/WeaponTransform.h"
#include "game/data/ItemType.h"

static constexpr const char* slotBack = "M_WepPos";
static constexpr const char* slotLeft = "L_WepPos";
static constexpr const char* slotRight = "R_WepPos";
static constexpr float scaleMin = 0.01f;  // initial scale of weapons that grow when they appear

// The launcher must already have its ModelRenderer, because the rocket hangs on a bone of that
// model.
static Object& AddRocket(Object& launcher) {
    Object& rocket = launcher.Find<ModelRenderer>()->GetBoneSocket("projectile").AddChild("rocket");
    rocket.Add<ModelRenderer>(launcher.app.Get<Models>().Get(Models::Effect, "Rocket"));
    return rocket;
}

RPG::RPG(Object& launcher) : Component(launcher), projectile(AddRocket(launcher)) {}

// The object needs a ModelRenderer before this component is added, as the reference to it is taken
// here.
WeaponCharacter::WeaponCharacter(Object& object, bool isPlayer)
    : Component(object), figure(*object.Find<ModelRenderer>()), isPlayer(isPlayer) {}

Object& WeaponCharacter::AddWeapon(std::string_view bone, Models::ModelCategory group,
                                   const std::string& model) {
    Object& weapon = figure.GetBoneSocket(bone).AddChild(model);
    weapon.Add<Transform>();
    weapon.Add<ModelRenderer>(app.Get<Models>().Get(group, model));
    return weapon;
}

// Clearing the reference lets callers test it for an existing weapon, and makes a second call
// harmless.
static void DestroyWeapon(WeakRef<Object>& weapon) {
    if (weapon) weapon->Destroy();
    weapon = {};
}

// Weapon 25 gives "Weapon25" for the right hand and "Weapon25Left" for the left.
static std::string GetModelName(const EquippedItems& equipped, bool isLeft) {
    return "Weapon" + std::to_string(equipped.weapon) + (isLeft ? "Left" : "");
}

// Replaces what was on the back. Both weapons of a pair hang on the same bone and differ only in
// their transform; without a pair the left reference stays empty.
void WeaponCharacter::AddWeaponBack(const EquippedItems& equipped) {
    DestroyWeapon(weaponBackRight);
    DestroyWeapon(weaponBackLeft);
    for (const bool isLeft : {false, true}) {
        if (isLeft && equipped.weaponType != WeaponType::DUALSWORD) continue;
        Object& weapon = AddWeapon(slotBack, Models::Look, GetModelName(equipped, isLeft));
        SetBackWeaponTransform(*weapon.Find<Transform>(), equipped, isLeft);
        (isLeft ? weaponBackLeft : weaponBackRight) = weapon;
    }
}

void WeaponCharacter::AddWeaponEquip(const EquippedItems& equipped) {
    DestroyWeapon(weaponMainRight);
    DestroyWeapon(weaponMainLeft);
    weaponType = equipped.weaponType;
    for (const bool isLeft : {false, true}) {
        if (isLeft && weaponType != WeaponType::DUALSWORD) continue;
        Object& weapon =
            AddWeapon(isLeft ? slotLeft : slotRight, Models::Look, GetModelName(equipped, isLeft));
        SetHandWeaponTransform(*weapon.Find<Transform>(), weaponType == WeaponType::STAFF);
        // Players have their hands empty until Show is called for an attack; other fighters hold
        // the weapon from the start.
        weapon.SetActive(!isPlayer);
        (isLeft ? weaponMainLeft : weaponMainRight) = weapon;
    }
}

void WeaponCharacter::AddWeaponLeft() {
    if (weaponThunder) return;
    Object& weapon = AddWeapon(slotLeft, Models::Look, "Weapon15");
    auto& transform = *weapon.Find<Transform>();
    // Mirrors the right hand: there the weapon points along +z of the bone at 0.29, here along -z
    // at -0.29.
    transform.position = {0, 0, -0.29f};
    transform.rotation = QuaternionFromEuler({270, -90, 90});
    // The left hand is only free for this sword if the fighter does not hold a pair.
    weapon.SetActive(!isPlayer && weaponType != WeaponType::DUALSWORD);
    weaponThunder = weapon;
}

void WeaponCharacter::AddWeaponRight2() {
    if (weaponNothung) return;
    // The model is chosen once. Equipping another type of weapon later does not exchange it, since
    // the method returns early while the weapon exists.
    const bool isStaff = weaponType == WeaponType::STAFF;
    Object& weapon =
        AddWeapon(slotRight, Models::Effect, isStaff ? "StaffAtropos" : "SwordNothung");
    auto& transform = *weapon.Find<Transform>();
    // The staff of this treasure is placed like a sword, so the staff offset is not used.
    SetHandWeaponTransform(transform, false);
    transform.scale = glm::vec3(scaleMin);
    weapon.SetActive(false);
    weaponNothung = weapon;
}

void WeaponCharacter::AddRocketLauncher() {
    if (rocketLauncher) return;
    Object& weapon = AddWeapon(slotRight, Models::Effect, "RPG");
    auto& transform = *weapon.Find<Transform>();
    SetHandWeaponTransform(transform, false);
    transform.scale = glm::vec3(scaleMin);
    weapon.SetActive(false);
    // Added last, because the constructor of RPG looks up the model that AddWeapon has attached.
    rocketLauncher = weapon.Add<RPG>();
}

// The ball takes the place of the right main weapon, so Show treats it like the equipped one. It
// stays inactive until then, and weapons of treasures are kept.
void WeaponCharacter::HoldSnowBall(bool isBig) {
    for (WeakRef<Object>* weapon :
         {&weaponBackRight, &weaponBackLeft, &weaponMainRight, &weaponMainLeft})
        DestroyWeapon(*weapon);
    Object& ball = AddWeapon(slotRight, Models::Effect, isBig ? "SnowBallBig" : "SnowBall");
    ball.SetActive(false);
    weaponMainRight = ball;
}

// A weapon that already burns is skipped, so repeated calls do not stack effects. Weapons created
// later are new objects and need another call.
void WeaponCharacter::Enchant() {
    for (const WeakRef<Object>& weapon :
         {weaponBackRight, weaponBackLeft, weaponMainRight, weaponMainLeft})
        if (weapon && !weapon->Child("weaponFire")) PlayEffect(*weapon, "weaponFire", {});
}

// The left weapon of a pair is not removed: it stays until another weapon is added.
void WeaponCharacter::ClearWeapon() {
    DestroyWeapon(weaponBackRight);
    DestroyWeapon(weaponMainRight);
}

// Sets every weapon according to the requested type, so earlier calls leave nothing visible by
// accident; NONE hides them all. Missing weapons are skipped.
void WeaponCharacter::Show(WeaponShowType showType) {
    using enum WeaponShowType;
    const bool isDual = weaponType == WeaponType::DUALSWORD, hasNothung = bool(weaponNothung);
    isNothungShown = showType == ONLYNOTHUNG && hasNothung;
    const auto setActive = [](const WeakRef<Object>& weapon, bool isShown) {
        if (weapon && weapon->IsSelfActive() != isShown) weapon->SetActive(isShown);
    };
    // The main weapon stands in for Nothung if the fighter does not have it, so the attack is not
    // made with an empty hand.
    setActive(weaponMainRight, showType == ONLYMAINWEAPON || showType == MAINWEAPONANDTHUNDER ||
                                   showType == MAINRIGHTANDBACKLEFT ||
                                   (showType == ONLYNOTHUNG && !hasNothung));
    // This line and the one for weaponThunder share the left hand: with ONLYMAINWEAPON, a fighter
    // who is not a player shows the second sword if they have a pair, and otherwise the thunder
    // sword.
    setActive(weaponMainLeft, showType == ONLYMAINWEAPON && (isPlayer || isDual));
    setActive(weaponBackRight, showType == ONLYBACK);
    setActive(weaponBackLeft,
              showType == ONLYBACK || showType == ONLYNOTHUNG || showType == MAINRIGHTANDBACKLEFT);
    setActive(weaponThunder, showType == MAINWEAPONANDTHUNDER ||
                                 (showType == ONLYMAINWEAPON && !isPlayer && !isDual));
    if (hasNothung) AnimateWeaponVisibility(*weaponNothung, showType == ONLYNOTHUNG);
    if (!rocketLauncher) return;
    // The launcher restarts from its smallest size on each call. It therefore grows anew whenever
    // it is shown and seems to vanish at once when hidden, even though it is deactivated only
    // after the animation.
    rocketLauncher->object.Find<Transform>()->scale = glm::vec3(scaleMin);
    AnimateWeaponVisibility(rocketLauncher->object, showType == ONLYRPG);
}

static bool IsOneOf(AttackType type, std::initializer_list<int> types) {
    return std::ranges::count(types, static_cast<int>(type)) > 0;
}

// Attack types that match none of the lines leave the visible weapons as they are.
void WeaponCharacter::ShowForAttack(AttackType type) {
    using enum WeaponShowType;
    if (IsOneOf(type, {1, 6, 7, 13, 15, 16, 17, 22})) Show(ONLYMAINWEAPON);
    if (IsOneOf(type, {2, 14})) Show(ONLYNOTHUNG);
    if (type == AttackType::THUNDERDUAL) Show(MAINWEAPONANDTHUNDER);
    if (IsOneOf(type, {8, 18})) Show(MAINRIGHTANDBACKLEFT);
    if (type == AttackType::RPG) Show(ONLYRPG);
}

void WeaponCharacter::AnimateWeaponVisibility(Object& weapon, bool isShown) {
    Loop::TweenId& tween = scaleTweens[&weapon];
    // A hide that is still running would otherwise deactivate the weapon after it has been shown
    // again. The new animation continues from the current scale, so there is no jump.
    app.loop.Stop(tween);
    auto& transform = *weapon.Find<Transform>();
    // A weapon has to be active while it grows; when it shrinks, it stays active until the
    // animation ends.
    if (isShown) weapon.SetActive(true);
    tween = AnimateValue<glm::vec3>(
        app.loop, weapon, transform.scale, glm::vec3(isShown ? 1 : scaleMin), 0.2,
        [&transform](glm::vec3 scale) { transform.scale = scale; },
        // Hidden weapons shrink to almost nothing. Then they are deactivated, because their outline
        // would still be visible as a dot.
        [&weapon, isShown] { weapon.SetActive(isShown); });
}
