#include "game/battle/enemies/boss/PlayerBoss.h"

#include <algorithm>

#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Muzzles.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/StructUser.h"

using enum AttackType;
using enum ProjectileId;

// What it does for each kind of blow, with a blade and with a staff.
struct StrokeRow {
    AttackType type{};
    const char* skill;
    ProjectileId shot{};
};
static constexpr StrokeRow strokes[] = {
    {ENEMYNORMAL, "Normal"},
    {ENEMYCRITICAL, "Critical"},
    {ENEMYTHUNDERDUAL, "Thunder"},
    {ENEMYDEVIL1, "Devil1"},
    {ENEMYDEVIL2, "Devil2"},
    {ENEMYDEVIL3, "Devil3"},
    {ENEMYRANGE, "StaffNormal", ArrowProphetBoss},
    {ENEMYRANGECRITICAL, "StaffCritical", ArrowProphetCriticalBoss},
    {ENEMYRANGETHUNDER, "StaffThunder", ArrowThunderBoss},
    {ENEMYRANGEDEVIL1, "StaffDevil1", ArrowDevil1Boss},
    {ENEMYRANGEDEVIL2, "StaffDevil2", ArrowDevil2Boss},
    {ENEMYRANGEDEVIL3, "StaffDevil3", ArrowDevil3Boss},
};

// Who has lost its record fights with bare hands.
static std::shared_ptr<const StructUser> Recorded(const BattleData& battle) {
    const StructUser* user = battle.GetPlayerBoss();
    return user ? battle.AsFought(*user) : std::make_shared<StructUser>();
}

PlayerBoss::PlayerBoss(Object& object, Enemy& enemy)
    : NetPart(object), enemy(enemy), user(Recorded(enemy.scene.data)) {
    enemy.weaponType = GetWeaponType(app.Get<Tables>(), *user);
    enemy.brain.chooses = [this](int chance) { return Choose(chance); };
    enemy.attribute.refreshed.Listen(*this, [this] { Reach(); });
}

// All of its attacks reach as far as its weapon, or its arms.
void PlayerBoss::Reach() {
    static constexpr float arms = 2;
    const float weapon = enemy.attribute.final.attackRange * enemy.transform.scale.x;
    const float reach = std::max(weapon, arms);
    for (Skill& skill : enemy.brain.skills) {
        skill.skillRange = reach;
        for (Area& area : skill.areas) area.size = reach;
    }
}

AttackType PlayerBoss::Stroke() const {
    const Skill* skill = enemy.brain.Current();
    return skill
               ? std::ranges::find(strokes, std::string_view(skill->name), &StrokeRow::skill)->type
               : NONE;
}

std::string_view PlayerBoss::Choose(int chance) {
    const bool isCritical = static_cast<float>(chance) <= enemy.attribute.final.critical * 100;
    AttackType type = isCritical ? ENEMYCRITICAL : ENEMYNORMAL;
    if (enemy.weaponType == WeaponType::STAFF) type = isCritical ? ENEMYRANGECRITICAL : ENEMYRANGE;
    return std::ranges::find(strokes, type, &StrokeRow::type)->skill;
}

void PlayerBoss::Shoot() {
    const Character* target = enemy.brain.Target();
    if (!target) return;
    const ProjectileId id = std::ranges::find(strokes, Stroke(), &StrokeRow::type)->shot;
    for (const Spot& muzzle : MuzzlesOf(enemy, "projectilePoint"))
        ShotClientRpc({id, target->net.Id(), muzzle.place.x, muzzle.place.z,
                       glm::degrees(std::atan2(muzzle.ahead.x, muzzle.ahead.z))});
}

void PlayerBoss::Loose(Shot shot) { Fly(enemy, shot); }
