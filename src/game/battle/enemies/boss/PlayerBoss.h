#pragma once
#include <memory>
#include <string_view>

#include "engine/net/NetCall.h"
#include "game/battle/fighters/Projectile.h"

class Enemy;
struct StructUser;

// Enemy 141, which fights with what a player wore when it was recorded. It has the brain of all
// enemies; this is where it differs.
class PlayerBoss final : public NetPart {
public:
    PlayerBoss(Object& object, Enemy& enemy);

    const StructUser& User() const { return *user; }
    AttackType Stroke() const;  // of its current attack
    void Shoot();               // on the server: with its staff

private:
    std::string_view Choose(int chance);
    void Reach();
    void Loose(Shot shot);

    ClientCall<Shot> ShotClientRpc{*this, &PlayerBoss::Loose};

    Enemy& enemy;
    const std::shared_ptr<const StructUser> user;
};
