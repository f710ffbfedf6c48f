#pragma once
#include <string>

#include "engine/core/App.h"

class BattleScene;
class Player;

// Keeps in mind how the players helped each other, and tells the run in one line when it is over.
class RunStory final : public Component {
public:
    explicit RunStory(Object& object);
    void Update() override;

    std::string Tell() const;
    std::int32_t MoonWon() const;  // in a snowball fight, once the game server has answered

private:
    std::string TellAttack() const;
    std::string TellDefeat() const;
    bool IsNearlyWon() const;

    const BattleScene& scene;
    const std::int32_t moonBefore;
    int timesWoken = 0, timesWaking = 0;  // by the companion, and the companion
    bool wasReviving[2] = {};             // the companion, and this player
    std::string culprit;                  // the last one that has hurt the player
};
