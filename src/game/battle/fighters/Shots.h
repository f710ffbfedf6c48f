#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Hurt.h"
#include "game/battle/fighters/Projectile.h"

class Player;

// The shots of a player. Its owner's client looses them; the server passes them on, and counts only
// hits of those that it knows to be on their way.
class Shots final : public NetPart {
public:
    Shots(Object& object, Player& player);

    void Shoot(ProjectileId id, NetId target);  // of the owner; one from each muzzle
    std::vector<Shot> Aim(ProjectileId id, NetId target) const;
    // On this peer alone: it flies, but on a dedicated server, which expects its hits.
    void Loose(const Shot& shot);
    bool CanHaveHit(const Blow& blow);  // on the server

private:
    void TakeShot(Shot shot);
    void ShowShot(Shot shot);

    ServerCall<Shot> ProjectileByPlayerServerRpc{*this, &Shots::TakeShot};
    ClientCall<Shot> ProjectileByPlayerClientRpc{*this, &Shots::ShowShot};

    Player& player;

    struct Flight {
        AttackType type{};
        glm::vec3 from{};
        double until = 0;
    };
    std::vector<Flight> flights;
};
