#pragma once
#include <deque>

#include "engine/net/NetObject.h"
#include "game/battle/fighters/view/DamageNumber.h"
#include "game/battle/fighters/view/DeathView.h"
#include "game/battle/fighters/view/StatusBar.h"

struct HPNetworkData;
class Character;

// Shows the health of a fighter: its health bar, numbers for damage and healing, and its death and
// revival.
class HealthView final : public Component {
public:
    // The object must already have its Character and ModelRenderer.
    explicit HealthView(Object& object);
    void Start() override;

    // Shows a number if the local player has caused or received the damage or healing. `number` is
    // negative for healing; 0 means that the fighter was immune.
    void ShowHealthChange(int number, NumberType type, NetId attackerId);

    WeakRef<StatusBar> statusBar;  // null after the death of an enemy

private:
    void OnHealthChanged(const HPNetworkData& before, const HPNetworkData& now);
    // Removes the oldest of `pendingHits` and returns the type of its damage number, such as
    // critical.
    NumberType TakeNextDamageNumberType();
    void ShowHeal();
    void OnDeath(bool isAnimated);
    void ShowRevival();
    void OnRevived();
    void LookAtPlayer(double delay);  // after `delay` seconds, the camera follows a living player

    Character& character;
    DeathView& deathView;
    int damageNumberCount = 0;
    // Healing of both players at the same time plays only one sound.
    double healEffectShownUntil = 0, healSoundUntil = 0;

    struct PendingHit {
        bool isCritical = false;
        double expiresAt = 0;
    };
    std::deque<PendingHit> pendingHits;  // hits whose damage has not arrived from the server yet
};
