#pragma once
#include <optional>

#include "engine/core/Loop.h"
#include "engine/net/RemoteCall.h"
#include "game/battle/fighters/Character.h"

class Brain;
class HazardCaster;
class PlayerBoss;

// An enemy of the players. The server or host moves it. The name of its object is the id of its
// kind.
class Enemy : public Character {
public:
    explicit Enemy(Object& object);
    void OnSpawn() override;
    void OnHitBy(Character& attacker) override;
    void ApplyPendingHitWhenPlayerQuitsBattle(Player& player) override;
    const StructUser* GetEquipmentOwner() const override;
    bool IsPushable() const override;
    bool BlocksHit(const HitInfo& hit) const override;

    Brain& brain;
    HazardCaster& hazardCaster;
    PlayerBoss* const playerBoss;  // null for other enemies

    AttackType GetAttackType() const;

    // The server uses the following values for certain kinds of enemies only.
    bool isNextJumpLong = false;
    glm::vec3 spawnPosition{};
    std::optional<Loop::TweenId> turnTween;  // set while it turns to look around

protected:
    void InitAttribute() override;
    float GetWalkAnimationSpeed() const override;
    bool IsPlausibleHit(const HitInfo& hit) override;

private:
    void OnDeath();
    void HandleCoinDrop(std::int32_t coins);

    ClientRpc<std::int32_t> CoinDropClientRpc{*this, &Enemy::HandleCoinDrop};
};
