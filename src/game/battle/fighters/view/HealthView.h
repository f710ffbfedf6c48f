#pragma once
#include <deque>

#include "engine/net/NetObject.h"
#include "game/battle/fighters/view/DamageNumber.h"
#include "game/battle/fighters/view/DeathLook.h"
#include "game/battle/fighters/view/StatusBar.h"

struct HPNetworkData;
class Character;

// What is seen and heard of a fighter's health: its bar, what each blow and cure is worth, and how
// it falls and rises.
class HealthView final : public Component {
public:
    explicit HealthView(Object& object);  // which has its Character and its Figure already
    void Start() override;

    // Of those that the own player deals or takes. Nothing was lost: it was immune.
    void ShowNumber(int number, NumberType type, NetId attackerId);

    WeakRef<StatusBar> statusBar;  // of enemies until they fall

private:
    void OnHealthChanged(const HPNetworkData& before, const HPNetworkData& now);
    NumberType PopDamageType();
    void ShowHeal();
    void OnDeath(bool isAnimated);
    void ShowRevival();
    void OnRevived();
    void LookAtPlayer(double after);

    Character& character;
    DeathView& deathView;
    int damageNumberCount = 0;
    double healShownUntil = 0, healHeardUntil = 0;  // players healed at once sound as one

    struct PendingHit {
        bool isCritical = false;
        double until = 0;
    };
    std::deque<PendingHit> pendingHits;  // whose damage the server has not told yet
};
