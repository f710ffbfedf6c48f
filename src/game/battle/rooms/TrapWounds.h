#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Fairness.h"
#include "game/battle/fighters/HitAreas.h"

class Character;

// What traps do to a fighter. Its client says that its player is in one; the server takes the
// health, if that can be.
class TrapWounds final : public NetPart {
public:
    TrapWounds(Object& object, Character& character) : NetPart(object), character(character) {}

    ServerCall<std::int16_t> TrapServerRpc{*this, &TrapWounds::TakeReport};
    void Burn(std::int16_t trap);                     // on the server
    void See(std::int16_t trap, const Sweep& where);  // there, too: a player is in it

private:
    void TakeReport(std::int16_t trap);
    void Hurt(std::int16_t trap);
    void Show(std::int16_t trap);

    ClientCall<std::int16_t> TrapClientRpc{*this, &TrapWounds::Show};
    Character& character;
    Pace pace;
};
