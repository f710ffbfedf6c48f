#include "game/battle/run/BattleServices.h"

#include "engine/anim/Machine.h"
#include "engine/core/Share.h"
#include "game/battle/run/BattleData.h"

void ProvideBattles(App& app) {
    app.Provide<MatchData>();
    app.Provide<Config>();
    app.Provide<PassGrids>(ShareFolder() / "PassGrids.txt");
    app.Provide<Machines>(ShareFolder() / "Machines.txt");
    app.Provide<BattleData>(app);
}
