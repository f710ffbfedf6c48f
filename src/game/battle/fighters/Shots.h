#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Hurt.h"
#include "game/battle/fighters/Projectile.h"

class Player;

// The shots of a player. Its owner's client looses them; the server passes them on, and counts only
// hits of those that it knows to be on their way.
class ProjectileLauncher final : public NetComponent {
public:
    ProjectileLauncher(Object& object, Player& player);

    void Shoot(ProjectileId id, NetId target);  // of the owner; one from each muzzle
    std::vector<ProjectileLaunch> PrepareLaunches(ProjectileId id, NetId target) const;
    // On this peer alone: it flies, but on a dedicated server, which expects its hits.
    void LaunchProjectile(const ProjectileLaunch& shot);
    bool IsPlausibleHit(const HitInfo& blow);  // on the server

private:
    void HandleProjectile(ProjectileLaunch shot);
    void ShowProjectile(ProjectileLaunch shot);

    ServerRpc<ProjectileLaunch> ProjectileByPlayerServerRpc{*this,
                                                            &ProjectileLauncher::HandleProjectile};
    ClientRpc<ProjectileLaunch> ProjectileByPlayerClientRpc{*this,
                                                            &ProjectileLauncher::ShowProjectile};

    Player& player;

    struct PendingProjectile {
        AttackType type{};
        glm::vec3 from{};
        double until = 0;
    };
    std::vector<PendingProjectile> flights;
};
