#pragma once
#include "engine/anim/Animator.h"
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Fairness.h"
#include "game/battle/fighters/Hurt.h"
#include "game/battle/treasures/Treasures.h"

enum class ProjectileId : std::int32_t;
class Character;
class Player;
struct StructUser;

bool HasLinneaStaff(const StructUser& user);  // which has arrows of its own
AttackContext GetAttackContext(const Character& fighter, const Character* target);

// How a player strikes. Its owner's client draws each blow, plays it and tests whom it hits, all at
// once; the server repeats the draws and believes only what can have been.
class Attacks final : public NetComponent {
public:
    Attacks(Object& object, Player& player);

    void AttackClient(NetId target);             // unless a blow is still under way
    bool IsPlausibleHit(const HitInfo& blow);    // on the server, with its blade
    bool TryConsumeProjectile(ProjectileId id);  // and whether its blow looses such a shot

private:
    AttackType RollAttackType(int value, float critical, const AttackContext& sight) const;
    bool IsPlausibleAttackType(AttackType type, int value, float critical) const;
    void HandleAttack(NetId target, AttackType type, bool isAnew);
    void RollCritical();
    void ShowAttack(NetId target, AttackType type);
    void FinalAttack(NetId target, AttackType type);
    void NoteCritical();

    void OnClipEvent(const ClipEvent& event);
    void Damage(AttackType type);
    void Shoot();
    ProjectileId ShotOf(AttackType type) const;
    bool TryAcquireAttack();

    ServerRpc<NetId, AttackType, bool> AttackServerRpc{*this, &Attacks::HandleAttack};
    ClientRpc<NetId, AttackType> AttackClientRpc{*this, &Attacks::ShowAttack};

    Player& player;
    Animator& animator;

    struct Swing {
        AttackType type{};
        double seconds = 0;  // that it takes at least, with its pause
        // On the server: each at most once.
        std::vector<NetId> hitTargets{};
        std::size_t projectileCount = 0;
    };
    Swing swing;
    Throttle attackThrottle;

    // From 1 to 100, until a blow comes down with it: one that was broken off is tried again.
    std::optional<int> criticalRoll;
    // On the server: when this luck may strike, and the next, as often as the weapon can.
    double rollUsableAt = 0, nextRollAt = 0;

    // The owner may not know yet that its luck has changed.
    float critical = 0, criticalBefore = 0;
    double criticalChangedAt = 0;
};
