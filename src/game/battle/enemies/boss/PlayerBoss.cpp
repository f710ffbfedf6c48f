#include "game/battle/enemies/boss/PlayerBoss.h"

#include <algorithm>

#include "engine/net/NetSession.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Muzzles.h"
#include "game/battle/fighters/Attacks.h"
#include "game/battle/fighters/Pets.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/treasures/Hannyas.h"
#include "game/battle/treasures/Treasures.h"
#include "game/data/StructUser.h"
#include "game/data/TreasureNames.h"

using enum AttackType;
using enum ProjectileId;

// What it does for each kind of blow, with a blade and with a staff.
struct StrokeRow {
    AttackType type{};
    std::string_view skill;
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
    : NetPart(object),
      summons(object.Add<Summons>(enemy)),
      treasures(object.Add<Treasures>(enemy)),
      pets(object.Add<Pets>(enemy)),
      hannyas(object.Add<Hannyas>(enemy)),
      enemy(enemy),
      user(Recorded(enemy.scene.data)) {
    for (const TreasureMeta& row : user->pvpEnhanceTreasures.Get())
        treasures.state.treasureList.push_back(row.id);
    enemy.weaponType = GetWeaponType(app.Get<Tables>(), *user);
    enemy.brain.chooses = [this](int chance) { return Choose(chance); };
    enemy.attribute.refreshed.Listen(*this, [this] { Reach(); });
}

void PlayerBoss::OnSpawn() { enemy.mount.Set(Mounted()); }

// What it wears goes before what treasures bring; of these, the last one.
MountType PlayerBoss::Mounted() const {
    MountType mount = MountType::None;
    if (!user->equipLook[static_cast<int>(ItemType::MOUNT)])
        for (const std::int32_t id : treasures.state.treasureList)
            if (app.Get<Tables>().GetTreasure(id).category == TreasureCategory::MOUNT)
                mount = static_cast<MountType>(id);
    for (const AttrsWrapper::Pair& feature : GetFeatures(app.Get<Tables>(), *user)) {
        if (feature.key == 100) mount = MountType::CATCLOUD;
        if (feature.key == 101) mount = MountType::HORSE;
    }
    return mount;
}

// All of its attacks reach as far as its weapon, or its arms; a critical one with Nothung farther.
void PlayerBoss::Reach() {
    static constexpr float arms = 2, nothung = 24;
    const float weapon = enemy.attribute.final.attackRange * enemy.transform.scale.x;
    for (Skill& skill : enemy.brain.skills) {
        const bool isFar = skill.name.ends_with("Critical") && treasures.Has(Found::Nothung);
        const float reach = std::max(weapon, isFar ? nothung : arms);
        skill.skillRange = reach;
        for (Area& area : skill.areas) area.size = reach;
    }
}

AttackType PlayerBoss::Stroke() const {
    const Skill* skill = enemy.brain.Current();
    return skill ? std::ranges::find(strokes, skill->name, &StrokeRow::skill)->type : NONE;
}

// By the rules of players.
std::string_view PlayerBoss::Choose(int chance) {
    const Sight sight = SightOf(enemy, enemy.brain.Target());
    const float critical = enemy.attribute.final.critical + treasures.Luck(sight);
    const bool isCritical = static_cast<float>(chance) <= critical * 100;
    AttackType type = isCritical ? CRITICAL : NORMAL;
    if (enemy.weaponType == WeaponType::STAFF) type = isCritical ? RANGECRITICAL : RANGE;
    type = treasures.Choose(type, sight);
    treasures.NoteAttack(type);
    treasures.Act(On::Drawn, {.type = type});
    return std::ranges::find(strokes, OfBoss(type), &StrokeRow::type)->skill;
}

ProjectileId PlayerBoss::Arrow() const {
    const AttackType type = Stroke();
    if (type == ENEMYRANGECRITICAL && treasures.Has(Found::Nothung)) return ArrowAtroposBoss;
    if (HasLinneaStaff(*user)) {
        if (type == ENEMYRANGE) return ArrowLinneaBoss;
        if (type == ENEMYRANGECRITICAL) return ArrowLinneaCriticalBoss;
    }
    return std::ranges::find(strokes, type, &StrokeRow::type)->shot;
}

// Nothung's staff has an arrow for everybody.
void PlayerBoss::Shoot() {
    Character* target = enemy.brain.Target();
    if (!target) return;
    const ProjectileId arrow = Arrow();
    const std::vector<Character*> targets =
        arrow == ArrowAtroposBoss ? FoesOf(enemy) : std::vector{target};
    for (const Character* each : targets)
        for (const Spot& muzzle : MuzzlesOf(enemy, "projectilePoint")) {
            const Shot shot{arrow, each->net.Id(), muzzle.place.x, muzzle.place.z,
                            glm::degrees(std::atan2(muzzle.ahead.x, muzzle.ahead.z))};
            if (!session.IsHost()) Loose(shot);
            ShotClientRpc(shot);
        }
}

void PlayerBoss::Loose(Shot shot) { Fly(enemy, shot); }

void PlayerBoss::Swing() {
    const std::vector<Character*> foes = FoesOf(enemy);
    if (foes.empty()) return;
    Character* other = foes.front();
    for (Character* foe : foes)
        if (foe->net.Id() != enemy.targetNetId) other = foe;
    treasures.Act(On::Swing, {.other = other, .type = Stroke()});
}
