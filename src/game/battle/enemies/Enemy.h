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
    void BeHurt(Character& attacker) override { brain.Hurt(attacker); }
    const StructUser* Wearer() const override;
    bool IsPushable() const override;
    bool Blocks(const Blow& blow) const override;

    Brain& brain;
    Casts& casts;
    PlayerBoss* const boss;  // of that kind alone

    AttackType Stroke() const;  // what kind of blows it deals now

    // Of the server, for the kinds that need it.
    bool jumpsFar = false;                 // the next time
    glm::vec3 home{};                      // where it came to be
    std::optional<Loop::TweenId> turning;  // as it looks around

protected:
    void InitAttribute() override;
    float StepSpeed() const override { return boss ? 4 : Character::StepSpeed(); }
    bool CanHaveStruck(const Blow& blow) override;

private:
    void Fall();
    void Drop(std::int32_t coins);

    ClientCall<std::int32_t> DropClientRpc{*this, &Enemy::Drop};
};
