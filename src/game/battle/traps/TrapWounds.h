#pragma once
#include "engine/net/RemoteCall.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/LagCompensation.h"

class Character;

// The hits of traps on one fighter. A player's client reports that a trap has hit its player; the
// server checks whether that is possible and deals the damage.
class TrapWounds final : public NetComponent {
public:
    TrapWounds(Object& object, Character& character) : NetComponent(object), character(character) {}

    ServerRpc<std::int16_t> TrapServerRpc{*this, &TrapWounds::HandleTrapHitReport};
    void DealTrapDamage(std::int16_t trapIndex);  // server only
    // Called on the server when a trap hits the player there. If the player's client often does not
    // report such hits, the server applies them.
    void ExpectHitReport(std::int16_t trapIndex, const PlacedHitArea& area);

private:
    void HandleTrapHitReport(std::int16_t trapIndex);
    void ApplyHit(std::int16_t trapIndex);
    void HandleTrapHit(std::int16_t trapIndex);

    ClientRpc<std::int16_t> TrapClientRpc{*this, &TrapWounds::HandleTrapHit};
    Character& character;
    Throttle trapHitThrottle;
};
