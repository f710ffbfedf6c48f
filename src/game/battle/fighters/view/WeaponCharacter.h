#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/stage/Figure.h"
#include "engine/screen/stage/Models.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Look.h"

enum class WeaponShowType {
    ONLYBACK,
    ONLYMAINWEAPON,
    MAINWEAPONANDTHUNDER,
    ONLYNOTHUNG,
    ONLYRPG,
    MAINRIGHTANDBACKLEFT
};

// The rocket launcher, and the rocket that is seen in it while it is loaded.
class RPG final : public Component {
public:
    explicit RPG(Object& launcher);

    void ShowProjectile() { projectile.SetActive(true); }
    void HideProjectile() { projectile.SetActive(false); }

private:
    Object& projectile;
};

// The weapons that a dressed figure carries, and which of them each part of an attack shows. The
// equipped one is there twice, on the back and in the hand; treasures add more.
class WeaponCharacter final : public Component {
public:
    // Players carry the weapon on the back until an attack shows it in the hand.
    WeaponCharacter(Object& object, bool isPlayer);

    void AddWeaponBack(const EquippedItems& worn);
    void AddWeaponEquip(const EquippedItems& worn);
    void AddWeaponLeft();    // thunder
    void AddWeaponRight2();  // Nothung, or its staff
    void AddRPG();
    void TakeSnowBall(bool isBig);  // in place of all blades
    void Enchant();                 // sets the equipped ones on fire
    void ClearWeapon();

    void Show(WeaponShowType type);
    void ShowForAttack(AttackType type);                // those that a player's attack needs
    bool ShowsNothung() const { return showsNothung; }  // which leaves no trail

    WeakRef<Object> weaponBackRight, weaponBackLeft;  // on the back
    WeakRef<Object> weaponMainRight, weaponMainLeft;  // in the hands
    WeakRef<Object> weaponThunder, weaponNothung;
    WeakRef<RPG> weaponRpg;

private:
    Object& Add(std::string_view bone, Models::Group group, const std::string& model);
    void SetVisibleAnimated(Object& weapon, bool isShown);

    ModelRenderer& figure;
    const bool isPlayer;
    WeaponType type = WeaponType::SWORD;
    bool showsNothung = false;
    std::map<const Object*, Loop::TweenId> scaleTweens;
};
