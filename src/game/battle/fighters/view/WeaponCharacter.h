#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/3d/Models.h"

class ModelRenderer;
enum class AttackType : std::int32_t;
enum class WeaponType : std::int32_t;
struct EquippedItems;

enum class WeaponShowType {  // which weapons of a figure are visible
    ONLYBACK,
    ONLYMAINWEAPON,
    MAINWEAPONANDTHUNDER,
    ONLYNOTHUNG,
    ONLYRPG,
    MAINRIGHTANDBACKLEFT,
    NONE
};

// A rocket launcher, and the rocket that is visible in it while it is loaded.
class RPG final : public Component {
public:
    explicit RPG(Object& launcher);

    void ShowProjectile() { projectile.SetActive(true); }
    void HideProjectile() { projectile.SetActive(false); }

private:
    Object& projectile;
};

// The weapons of a dressed figure, and which of them are visible during an attack. The equipped
// weapon of a player exists twice, on the back and in the hand; treasures can add others.
class WeaponCharacter final : public Component {
public:
    // Players carry their weapon on the back and only hold it in the hand during attacks.
    WeaponCharacter(Object& object, bool isPlayer);

    void AddWeaponBack(const EquippedItems& equipped);
    void AddWeaponEquip(const EquippedItems& equipped);  // in the hands
    void AddWeaponLeft();    // an additional sword for thunder attacks, in the left hand
    void AddWeaponRight2();  // the weapon of the treasure Nothung, a sword or a staff
    void AddRocketLauncher();
    void HoldSnowBall(bool isBig);  // replaces the equipped weapons
    void Enchant();                 // sets the equipped weapons on fire
    void ClearWeapon();

    void Show(WeaponShowType type);
    void ShowForAttack(AttackType type);
    bool IsWeaponOfTreasureNothungShown() const { return isNothungShown; }

    WeakRef<Object> weaponBackRight, weaponBackLeft;
    WeakRef<Object> weaponMainRight, weaponMainLeft;  // in the hands
    WeakRef<Object> weaponThunder, weaponNothung;
    WeakRef<RPG> rocketLauncher;

private:
    Object& AddWeapon(std::string_view bone, Models::ModelCategory group, const std::string& model);
    void AnimateWeaponVisibility(Object& weapon, bool isShown);

    ModelRenderer& figure;
    const bool isPlayer;
    WeaponType weaponType{};  // a sword until AddWeaponEquip is called
    bool isNothungShown = false;
    std::map<const Object*, Loop::TweenId> scaleTweens;
};
