#pragma once
#include "game/battle/run/stories/TimedFight.h"
#include "game/data/SeasonalRank.h"

// A ranked duel. The first room has chests, the next one a boss with the equipment of another
// player. The player wins by beating it in time.
class StorySeasonRank final : public Component {
public:
    explicit StorySeasonRank(Object& scene);

    TimedFight& fight;

    // The result screen opens right after this event, unless RunEnding::isResultDelayed is set.
    Event<> fightEnded;
    bool hasWon = false;
    ResultStateReq MakeResultRequest() const;  // statistics of the fight for the game server

    // What the duel changes for the player, from the game server's response.
    int myScoreAdd = 0;
    bool willMedalAdd = false;

private:
    void EndFight();

    BattleScene& scene;
    bool isOver = false;
};
