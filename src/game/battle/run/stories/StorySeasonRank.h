#pragma once
#include "game/battle/run/stories/TimedFight.h"
#include "game/data/SeasonalRank.h"

// A ranked duel. The first room has two chests, the next one a boss with the equipment of a
// recorded player. The player wins by beating it within two minutes.
class StorySeasonRank final : public Component {
public:
    explicit StorySeasonRank(Object& scene);

    TimedFight& fight;

    // After this event the result screen opens at once. If RunEnding::isResultDelayed is set, it
    // opens only after the game server has responded.
    Event<> fightEnded;
    bool hasWon = false;
    ResultStateReq MakeResultRequest() const;  // statistics of the fight for the game server

    // What the duel changes for the player, from the game server's response. The result screen
    // shows it.
    int myScoreAdd = 0;
    bool willMedalAdd = false;

private:
    void EndFight();

    BattleScene& scene;
    bool isOver = false;
};
