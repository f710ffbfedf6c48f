#pragma once
#include "engine/net/RemoteCall.h"
#include "game/battle/fighters/Projectile.h"

class Player;
struct HitInfo;

// Projectiles of a player. The player's own client shoots them. The server forwards them to the
// other client and accepts only hits by projectiles that are in flight.
class ProjectileLauncher final : public NetComponent {
public:
    ProjectileLauncher(Object& object, Player& player);

    // Called on the player's own client. Shoots one projectile from each muzzle.
    void Shoot(ProjectileId id, NetId target);
    std::vector<ProjectileLaunch> PrepareProjectileLaunches(ProjectileId id, NetId target) const;
    // Launches a projectile on this peer only. Clients show it; a dedicated server does not
    // simulate it, but remembers that it can hit.
    void LaunchProjectile(const ProjectileLaunch& launch);
    bool IsPlausibleHit(const HitInfo& hit);  // on the server: checks a reported hit

private:
    void HandleProjectile(ProjectileLaunch launch);
    void ShowProjectile(ProjectileLaunch launch);

    ServerRpc<ProjectileLaunch> ProjectileByPlayerServerRpc{*this,
                                                            &ProjectileLauncher::HandleProjectile};
    ClientRpc<ProjectileLaunch> ProjectileByPlayerClientRpc{*this,
                                                            &ProjectileLauncher::ShowProjectile};

    Player& player;

    struct ProjectileInFlight {
        AttackType type{};
        glm::vec3 startPosition{};
        double expiresAt = 0;
    };
    std::vector<ProjectileInFlight> projectilesInFlight;
};
