#pragma once
#include "game/battle/run/stories/TimedFight.h"
#include "game/data/SeasonalRank.h"

// A ranked duel: two chests, and in the next room another player's recorded boss. Whoever beats it
// within two minutes has won.
class StorySeasonRank final : public Component {
public:
    explicit StorySeasonRank(Object& scene);

    TimedFight& fight;

    // The result follows at once, unless somebody holds it until the game server has answered.
    Event<> ended;
    bool hasWon = false;
    ResultStateReq MakeReport() const;  // how it went

    // By the game server's answer, for the result screen.
    int myScoreAdd = 0;
    bool willMedalAdd = false;

private:
    void End();

    BattleScene& scene;
    bool isOver = false;
};
