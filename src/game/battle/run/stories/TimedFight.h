#pragma once
#include <string>
#include <vector>

#include "engine/core/App.h"
#include "game/data/Rows.h"

class BattleScene;
class Player;

// What the chapters of fights on the clock share. The player's own phone hosts them: against
// recorded players, with treasures from the chests of the first room.
class TimedFight final : public Component {
public:
    // The time left turns red below that many seconds.
    TimedFight(Object& scene, int seconds, int red);
    void Update() override;

    bool IsTimeUp() const { return !isStopped && SecondsPlayed() >= seconds; }
    void StopClock() { isStopped = true; }  // it is won

    void StopBuffs();  // nobody burns on while the result is on its way

    // Each chest offers three families. The player chooses one, and gets all of its treasures.
    std::vector<std::int32_t> OfferOf(int chest) const;  // none once it is empty
    void Choose(int chest, std::int32_t family);

    // What the game server is told at the end.
    int SecondsPlayed() const;
    std::string TreasureReport() const;  // the first of each family that was chosen
    static std::string FormatAttributes(const Player& player);
    int hitTime = 0;  // how many blows have landed on enemies

private:
    void ShowTime(int left);
    Task<> Grant(std::int32_t family);

    BattleScene& scene;
    const int seconds, warningSeconds;
    const double startedAt;
    bool isStopped = false;
    const std::vector<std::int32_t> listTreasure;
    std::vector<std::pair<int, std::int32_t>> chosen;  // from which chest
};
