#pragma once
#include <optional>

#include "engine/net/NetVariable.h"
#include "game/battle/run/NetworkData.h"

class Character;

// Blows given and taken fill a player with rage, and the boss that fights as one; once full, it
// fights harder for a while. The server decides.
class Rage final : public NetComponent {
public:
    Rage(Object& object, Character& character);

    void Gain(int gained);
    void Prolong(double more);
    void EndRage();  // when its time is up, at death, and as it leaves
    void Update() override;

    NetVariable<MPNetworkData> mpState{*this};  // its points
    NetVariable<bool> raging{*this};

private:
    void StartRage();

    Character& character;
    std::optional<double> rageEndsAt;
};
