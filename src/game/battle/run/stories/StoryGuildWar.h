#pragma once
#include "game/battle/run/stories/GuildWarInfo.h"
#include "game/battle/run/stories/TimedFight.h"
#include "game/data/SeasonalRank.h"

class Character;

// An attack on another guild: two chests, and then a recorded member in each room, until the last
// has fallen or the player has. A minute is all there is.
class StoryGuildWar final : public Component {
public:
    explicit StoryGuildWar(Object& scene);

    TimedFight& fight;

    // The result follows at once, unless somebody holds it until the game server has answered.
    Event<> ended;
    GuildWarScore score;
    std::string buff;                   // what is left on a defender who still stands
    ResultStateReq MakeReport() const;  // how it went

private:
    void StartDefenderFight();
    void Weaken(Character& defender) const;
    void SaveBuffs();
    void SaveHealth();
    void End();

    BattleScene& scene;
    const GuildWarInfo attack;
    GuildWarProgress progress;
    WeakRef<Character> defender{};
    bool isOver = false;
};
