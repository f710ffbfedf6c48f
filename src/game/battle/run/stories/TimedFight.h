#pragma once
#include <string>
#include <vector>

#include "engine/core/App.h"

class BattleScene;
class Player;

// The common parts of all battles that a player fights alone and with a time limit. They run on the
// player's own device. The opponents are copies of real players, and the treasures come from chests
// in the first room.
class TimedFight final : public Component {
public:
    // `timeLimitSeconds`: seconds from the start of the battle after which the player loses. The
    // remaining time has a red background when it is below `warningSeconds` seconds.
    TimedFight(Object& scene, int timeLimitSeconds, int warningSeconds);
    void Update() override;

    bool IsTimeUp() const { return !isClockStopped && GetSecondsPlayed() >= timeLimitSeconds; }
    void StopClock() { isClockStopped = true; }  // called when the player has won

    // Removes all status effects from all fighters. Otherwise harmful ones such as fire could still
    // kill somebody while the result is reported.
    void RemoveAllBuffs();

    // Returns the three families of treasures that a chest offers. The player chooses one of them
    // and gets all of its treasures. After that, the chest offers nothing.
    std::vector<std::int32_t> GetChestOffer(int chest) const;
    void ChooseTreasureFamily(int chest, std::int32_t family);

    // Statistics of the fight, which are reported to the game server.
    int GetSecondsPlayed() const;
    // Returns the treasures that the player has chosen. Treasures are chosen in families, and the
    // id of the first treasure stands for its whole family.
    std::string FormatTreasures() const;
    static std::string FormatAttributes(const Player& player);
    int hitTime = 0;  // number of hits on enemies

private:
    void ShowSecondsLeft(int secondsLeft);
    Task<> GrantTreasureFamily(std::int32_t family);

    BattleScene& scene;
    const int timeLimitSeconds;
    const int warningSeconds;
    const double startedAt;
    bool isClockStopped = false;
    // families of treasures in random order; each chest offers the next three
    const std::vector<std::int32_t> listTreasure;
    // The index of each opened chest, and the family that the player has chosen there.
    std::vector<std::pair<int, std::int32_t>> chosenTreasureFamilies;
};
