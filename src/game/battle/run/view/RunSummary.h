#pragma once
#include <string>

#include "engine/core/App.h"

class BattleScene;

// Records how the players helped each other, and summarises the battle in one line on the result
// screen.
class RunSummary final : public Component {
public:
    explicit RunSummary(Object& object);
    void Update() override;

    std::string SummarizeRun() const;
    // Returns how much moon dust (a currency) the player has won in a snowball fight: the current
    // balance minus the balance at the start. 0 until the game server has sent the new balance.
    std::int32_t GetMoonDustWon() const;

    std::string lastAttackerName;  // the enemy that hurt the player most recently; empty: none

private:
    std::string SummarizeGuildWar() const;
    std::string SummarizeDefeat() const;
    bool AreAllEnemiesNearlyDead() const;

    const BattleScene& scene;
    const std::int32_t moonDustAtStart;
    int timesRevived = 0, timesCompanionRevived = 0;
    bool wasReviving[2] = {};  // index 0: the companion, 1: this player
};
