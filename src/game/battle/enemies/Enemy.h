#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/enemies/Brain.h"
#include "game/battle/fighters/Character.h"

// Whoever stands in the players' way. The server or host moves it, and its object bears its id as
// name.
class Enemy : public Character {
public:
    explicit Enemy(Object& object);
    void OnSpawn() override;
    bool IsPushable() const override { return !isBoss; }

    const int enemyID;
    const bool isBoss;
    Brain& brain;

protected:
    void InitAttribute() override;
    bool CanHaveStruck(const Blow& blow) override;

private:
    void Fall();
    void Drop(std::int32_t coins);

    ClientCall<std::int32_t> DropClientRpc{*this, &Enemy::Drop};
};
