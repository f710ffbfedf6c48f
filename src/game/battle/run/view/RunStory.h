#pragma once
#include <string>

#include "engine/core/App.h"

class BattleScene;
class Player;

// Keeps in mind how the players helped each other, and tells the run in one line when it is over.
class RunSummary final : public Component {
public:
    explicit RunSummary(Object& object);
    void Update() override;

    std::string Summarize() const;
    std::int32_t MoonWon() const;  // in a snowball fight, once the game server has answered

private:
    std::string SummarizeGuildWar() const;
    std::string SummarizeDefeat() const;
    bool IsNearlyWon() const;

    const BattleScene& scene;
    const std::int32_t moonBefore;
    int timesRevived = 0, timesCompanionRevived = 0;  // by the companion, and the companion
    bool wasReviving[2] = {};                         // the companion, and this player
    std::string culprit;                              // the last one that has hurt the player
};
