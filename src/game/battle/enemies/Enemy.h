#pragma once
#include <optional>

#include "engine/core/Loop.h"
#include "engine/net/NetCall.h"
#include "game/battle/enemies/Brain.h"
#include "game/battle/enemies/Casts.h"
#include "game/battle/fighters/Character.h"

class PlayerBoss;

// Whoever stands in the players' way. The server or host moves it, and its object bears its id as
// name.
class Enemy : public Character {
public:
    explicit Enemy(Object& object);
    void OnSpawn() override;
    void OnHit(Character& attacker) override { brain.OnHit(attacker); }
    const StructUser* GetEquipmentOwner() const override;
    bool IsPushable() const override;
    bool Blocks(const HitInfo& blow) const override;

    Brain& brain;
    HazardCaster& casts;
    PlayerBoss* const boss;  // of that kind alone

    AttackType GetAttackType() const;  // what kind of blows it deals now

    // Of the server, for the kinds that need it.
    bool jumpsFar = false;                   // the next time
    glm::vec3 spawnPosition{};               // where it came to be
    std::optional<Loop::TweenId> turnTween;  // as it looks around

protected:
    void InitAttribute() override;
    float WalkAnimationSpeed() const override { return boss ? 4 : Character::WalkAnimationSpeed(); }
    bool IsPlausibleHit(const HitInfo& blow) override;

private:
    void OnDeath();
    void HandleCoinDrop(std::int32_t coins);

    ClientRpc<std::int32_t> DropClientRpc{*this, &Enemy::HandleCoinDrop};
};
