#pragma once
#include "engine/anim/Animator.h"
#include "engine/net/RemoteCall.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/LagCompensation.h"
#include "game/battle/fighters/Treasures.h"

enum class ProjectileId : std::int32_t;
class Character;
class Player;
struct HitInfo;
struct StructUser;

bool HasLinneaStaff(const StructUser& user);  // a staff with special arrows
// Returns what treasures need to know about an attack, such as whether it comes from behind.
AttackContext GetAttackContext(const Character& fighter, const Character* target);

// Attacks of a player. The player's own client chooses each attack at random, plays it and tests
// which enemies it hits, without waiting for the server. The server repeats the random choice and
// rejects attacks and hits that are not possible.
class Attacks final : public NetComponent {
public:
    Attacks(Object& object, Player& player);

    // On the player's own client: starts an attack, unless one is still running.
    void AttackClient(NetId target);
    // On the server: checks a reported hit by a melee weapon. Accepts each hit only once.
    bool IsPlausibleHit(const HitInfo& hit);
    // On the server: returns whether the current attack may shoot this projectile. If so, counts
    // it, because the number of projectiles is limited for each attack.
    bool CountProjectileIfAllowed(ProjectileId id);

private:
    // `roll` is a random number from 1 to 100, `chance` a fraction: with 0.2, the attack is
    // critical if `roll` is at most 20. Treasures can increase the chance.
    AttackType GetAttackTypeForRoll(int roll, float chance, const AttackContext& context) const;
    // On the server: returns whether `roll` can result in the type that the client has reported.
    bool IsPlausibleAttackType(AttackType type, int roll, float chance) const;
    void HandleAttack(NetId target, AttackType type, bool isNewRoll);
    void RollCriticalHit();
    void ShowAttack(NetId target, AttackType type);
    // Starts an attack, after its type was chosen, such as normal or critical.
    void FinalAttack(NetId target, AttackType type);
    void UpdateCriticalChance();

    void OnClipEvent(const ClipEvent& event);
    void Damage(AttackType type);  // hits all enemies in reach of the melee weapon
    void Shoot();                  // shoots from the staff, or throws in a snowball fight
    ProjectileId GetProjectileId(AttackType type) const;
    bool PassesAttackRateLimit();

    ServerRpc<NetId, AttackType, bool> AttackServerRpc{*this, &Attacks::HandleAttack};
    ClientRpc<NetId, AttackType> AttackClientRpc{*this, &Attacks::ShowAttack};

    Player& player;
    Animator& animator;

    struct OngoingAttack {
        AttackType type{};
        // Seconds before the next attack can begin: the time until this attack hits, and a short
        // pause after the hit.
        double minAttackDuration = 0;
        // Only used on the server: the enemies that this attack has hit, as it can hit each of them
        // only once, and the number of its projectiles, which is limited.
        std::vector<NetId> hitTargetIds{};
        std::size_t projectileCount = 0;
    };
    OngoingAttack ongoingAttack;
    Throttle attackThrottle;

    // Random number from 1 to 100 that decides whether the next attack is critical. It is kept
    // until an attack has been carried out: an interrupted attack is repeated with the same number.
    std::optional<int> criticalRoll;
    // Only used on the server, see RollCriticalHit.
    double criticalRollValidFrom = 0;      // earliest time for an attack with `criticalRoll`
    double nextCriticalRollValidFrom = 0;  // earliest time for the next random number

    // Critical chance now and before its last change, which the player's client may not know yet.
    float criticalChance = 0, previousCriticalChance = 0;
    double criticalChanceChangedAt = 0;
};
