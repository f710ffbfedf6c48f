#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Fairness.h"
#include "game/battle/fighters/HitAreas.h"

class Character;

// What traps do to a fighter. Its client says that its player is in one; the server takes the
// health, if that can be.
class TrapWounds final : public NetComponent {
public:
    TrapWounds(Object& object, Character& character) : NetComponent(object), character(character) {}

    ServerRpc<std::int16_t> TrapServerRpc{*this, &TrapWounds::HandleReport};
    void Burn(std::int16_t trap);  // on the server
    void ExpectHitReport(std::int16_t trap,
                         const PlacedHitArea& where);  // there, too: a player is in it

private:
    void HandleReport(std::int16_t trap);
    void Hurt(std::int16_t trap);
    void HandleBurn(std::int16_t trap);

    ClientRpc<std::int16_t> TrapClientRpc{*this, &TrapWounds::HandleBurn};
    Character& character;
    Throttle throttle;
};
