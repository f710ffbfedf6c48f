#pragma once
#include <memory>
#include <string_view>

#include "engine/net/RemoteCall.h"
#include "game/battle/fighters/MountType.h"
#include "game/battle/fighters/Projectile.h"

class Enemy;
class Hannyas;
class Pets;
class Summons;
class Treasures;
struct StructUser;

// A boss (enemy 141) with the saved equipment of a real player. It is controlled like other
// enemies, and uses treasures and pets like a player. This class contains the differences from
// other enemies.
class PlayerBoss final : public NetComponent {
public:
    PlayerBoss(Object& object, Enemy& enemy);
    void OnSpawn() override;

    const StructUser& User() const { return *user; }  // the player whose equipment it has
    AttackType GetAttackType() const;

    // Called on the server.
    void Shoot();
    void TriggerTreasuresOnWeaponSwing();

    Summons& summons;
    Treasures& treasures;
    Pets& pets;
    Hannyas& hannyaMasks;

private:
    std::string_view ChooseSkill(int randomPercent);
    ProjectileId GetBossProjectileId() const;
    MountType GetRiddenMount() const;
    void UpdateSkillRanges();
    void LaunchProjectile(ProjectileLaunch launch);

    ClientRpc<ProjectileLaunch> LaunchProjectileClientRpc{*this, &PlayerBoss::LaunchProjectile};

    Enemy& enemy;
    const std::shared_ptr<const StructUser> user;
};
