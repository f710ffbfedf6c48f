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

    ServerRpc<std::int16_t> TrapServerRpc{*this, &TrapWounds::HandleReport};
    void Burn(std::int16_t trap);  // deals the damage; server only
    // server only: expects the player's client to report this hit
    void ExpectHitReport(std::int16_t trap, const PlacedHitArea& where);

private:
    void HandleReport(std::int16_t trap);
    void Hurt(std::int16_t trap);
    void HandleBurn(std::int16_t trap);

    ClientRpc<std::int16_t> TrapClientRpc{*this, &TrapWounds::HandleBurn};
    Character& character;
    Throttle throttle;
};
