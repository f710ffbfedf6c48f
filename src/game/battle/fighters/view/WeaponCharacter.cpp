#include "game/battle/fighters/view/WeaponCharacter.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/view/WeaponTransform.h"

static constexpr const char* slotBack = "M_WepPos";
static constexpr const char* slotLeft = "L_WepPos";
static constexpr const char* slotRight = "R_WepPos";
static constexpr float scaleMin = 0.01f;  // initial scale of weapons that grow when they appear

static Object& AddRocket(Object& launcher) {
    Object& rocket = launcher.Find<ModelRenderer>()->BoneSocket("projectile").AddChild("rocket");
    rocket.Add<ModelRenderer>(launcher.app.Get<Models>().Get(Models::Effect, "Rocket"));
    return rocket;
}

RPG::RPG(Object& launcher) : Component(launcher), projectile(AddRocket(launcher)) {}

WeaponCharacter::WeaponCharacter(Object& object, bool isPlayer)
    : Component(object), figure(*object.Find<ModelRenderer>()), isPlayer(isPlayer) {}

Object& WeaponCharacter::Add(std::string_view bone, Models::Group group, const std::string& model) {
    Object& weapon = figure.BoneSocket(bone).AddChild(model);
    weapon.Add<Transform>();
    weapon.Add<ModelRenderer>(app.Get<Models>().Get(group, model));
    return weapon;
}

static void Remove(WeakRef<Object>& weapon) {
    if (weapon) weapon->Destroy();
    weapon = {};
}

static std::string ModelOf(const EquippedItems& worn, bool isLeft) {
    return "Weapon" + std::to_string(worn.weapon) + (isLeft ? "Left" : "");
}

void WeaponCharacter::AddWeaponBack(const EquippedItems& worn) {
    Remove(weaponBackRight);
    Remove(weaponBackLeft);
    for (const bool isLeft : {false, true}) {
        if (isLeft && worn.weaponType != WeaponType::DUALSWORD) continue;
        Object& weapon = Add(slotBack, Models::Look, ModelOf(worn, isLeft));
        SetBackWeaponTransform(*weapon.Find<Transform>(), worn, isLeft);
        (isLeft ? weaponBackLeft : weaponBackRight) = weapon;
    }
}

void WeaponCharacter::AddWeaponEquip(const EquippedItems& worn) {
    Remove(weaponMainRight);
    Remove(weaponMainLeft);
    type = worn.weaponType;
    for (const bool isLeft : {false, true}) {
        if (isLeft && type != WeaponType::DUALSWORD) continue;
        Object& weapon = Add(isLeft ? slotLeft : slotRight, Models::Look, ModelOf(worn, isLeft));
        SetHandWeaponTransform(*weapon.Find<Transform>(), type == WeaponType::STAFF);
        weapon.SetActive(!isPlayer);
        (isLeft ? weaponMainLeft : weaponMainRight) = weapon;
    }
}

void WeaponCharacter::AddWeaponLeft() {
    if (weaponThunder) return;
    Object& weapon = Add(slotLeft, Models::Look, "Weapon15");
    auto& transform = *weapon.Find<Transform>();
    transform.position = {0, 0, -0.29f};
    transform.rotation = FromEuler({270, -90, 90});
    weapon.SetActive(!isPlayer && type != WeaponType::DUALSWORD);
    weaponThunder = weapon;
}

void WeaponCharacter::AddWeaponRight2() {
    if (weaponNothung) return;
    const bool isStaff = type == WeaponType::STAFF;
    Object& weapon = Add(slotRight, Models::Effect, isStaff ? "StaffAtropos" : "SwordNothung");
    auto& transform = *weapon.Find<Transform>();
    SetHandWeaponTransform(transform, false);
    transform.scale = glm::vec3(scaleMin);
    weapon.SetActive(false);
    weaponNothung = weapon;
}

void WeaponCharacter::AddRPG() {
    if (weaponRpg) return;
    Object& weapon = Add(slotRight, Models::Effect, "RPG");
    auto& transform = *weapon.Find<Transform>();
    SetHandWeaponTransform(transform, false);
    transform.scale = glm::vec3(scaleMin);
    weapon.SetActive(false);
    weaponRpg = weapon.Add<RPG>();
}

void WeaponCharacter::TakeSnowBall(bool isBig) {
    for (WeakRef<Object>* weapon :
         {&weaponBackRight, &weaponBackLeft, &weaponMainRight, &weaponMainLeft})
        Remove(*weapon);
    Object& ball = Add(slotRight, Models::Effect, isBig ? "SnowBallBig" : "SnowBall");
    ball.SetActive(false);
    weaponMainRight = ball;
}

void WeaponCharacter::Enchant() {
    for (const WeakRef<Object>& weapon :
         {weaponBackRight, weaponBackLeft, weaponMainRight, weaponMainLeft})
        if (weapon && !weapon->Child("weaponFire")) PlayEffect(*weapon, "weaponFire", {});
}

// The left weapon of a pair is not removed: it stays until another weapon is added.
void WeaponCharacter::ClearWeapon() {
    Remove(weaponBackRight);
    Remove(weaponMainRight);
}

void WeaponCharacter::Show(WeaponShowType shown) {
    using enum WeaponShowType;
    const bool isDual = type == WeaponType::DUALSWORD, hasNothung = bool(weaponNothung);
    showsNothung = shown == ONLYNOTHUNG && hasNothung;
    const auto set = [](const WeakRef<Object>& weapon, bool isShown) {
        if (weapon && weapon->IsSelfActive() != isShown) weapon->SetActive(isShown);
    };
    set(weaponMainRight, shown == ONLYMAINWEAPON || shown == MAINWEAPONANDTHUNDER ||
                             shown == MAINRIGHTANDBACKLEFT ||
                             (shown == ONLYNOTHUNG && !hasNothung));
    set(weaponMainLeft, shown == ONLYMAINWEAPON && (isPlayer || isDual));
    set(weaponBackRight, shown == ONLYBACK);
    set(weaponBackLeft, shown == ONLYBACK || shown == ONLYNOTHUNG || shown == MAINRIGHTANDBACKLEFT);
    set(weaponThunder,
        shown == MAINWEAPONANDTHUNDER || (shown == ONLYMAINWEAPON && !isPlayer && !isDual));
    if (hasNothung) SetVisibleAnimated(*weaponNothung, shown == ONLYNOTHUNG);
    if (!weaponRpg) return;
    weaponRpg->object.Find<Transform>()->scale = glm::vec3(scaleMin);
    SetVisibleAnimated(weaponRpg->object, shown == ONLYRPG);
}

static bool IsOneOf(AttackType type, std::initializer_list<int> kinds) {
    return std::ranges::count(kinds, static_cast<int>(type)) > 0;
}

void WeaponCharacter::ShowForAttack(AttackType type) {
    using enum WeaponShowType;
    if (IsOneOf(type, {1, 6, 7, 13, 15, 16, 17, 22})) Show(ONLYMAINWEAPON);
    if (IsOneOf(type, {2, 14})) Show(ONLYNOTHUNG);
    if (type == AttackType::THUNDERDUAL) Show(MAINWEAPONANDTHUNDER);
    if (IsOneOf(type, {8, 18})) Show(MAINRIGHTANDBACKLEFT);
    if (type == AttackType::RPG) Show(ONLYRPG);
}

void WeaponCharacter::SetVisibleAnimated(Object& weapon, bool isShown) {
    Loop::TweenId& tween = scaleTweens[&weapon];
    app.loop.Stop(tween);
    auto& transform = *weapon.Find<Transform>();
    if (isShown) weapon.SetActive(true);
    tween = Change<glm::vec3>(
        app.loop, weapon, transform.scale, glm::vec3(isShown ? 1 : scaleMin), 0.2,
        [&transform](glm::vec3 scale) { transform.scale = scale; },
        // Hidden weapons are deactivated, because their outline would still be visible as a dot.
        [&weapon, isShown] { weapon.SetActive(isShown); });
}
