#pragma once
#include <utility>

#include "engine/core/App.h"
#include "game/battle/run/MatchData.h"

// Lives while the game server is asked for a fight that counts from its answer on: no other begins
// meanwhile, and who accepts the player's invitation waits for them as for one who fights.
class BattleAhead {
public:
    explicit BattleAhead(App& app)
        : isEntering(app.Get<MatchData>().isInOrEnteringBattleScene),
          isFirst(!std::exchange(isEntering, true)) {}
    ~BattleAhead() {
        if (isFirst) isEntering = false;
    }
    BattleAhead(const BattleAhead&) = delete;

private:
    bool& isEntering;
    const bool isFirst;
};
