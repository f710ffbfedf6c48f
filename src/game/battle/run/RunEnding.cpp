#include "game/battle/run/RunEnding.h"

#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleData.h"
#include "game/data/Data.h"

RunEnd RunEnding::EndOfRun() const {
    const auto& data = app.Get<BattleData>();
    const auto& fighters = app.Get<Fighters>();
    if (!data.IsInLastPass() || data.Kind().isSnowballs) return RunEnd::Lost;
    return fighters.readyToBattle && !fighters.HasLiveEnemy() ? RunEnd::Won
                                                              : RunEnd::LostInLastRoom;
}

void RunEnding::GetResult() {
    if (app.Get<BattleData>().info.resultClient != ResultUIType::NONE) return;
    if (Player* me = app.Get<Fighters>().Me()) {
        me->typeClient.Set(PlayerActionTypeClient::STOPMOVE);
        me->LoseControl(ControlLoss::Result, true);
    }
    SetTypeClient();
    result.Emit();
}

static ResultUIType TypeOf(const BattleKind& kind, RunEnd end, const Player* me, bool isTired) {
    if (kind.isSnowballs) return me && me->IsDead() ? kind.lost : kind.won;
    if (end == RunEnd::LostInLastRoom) return kind.lostInLastRoom;
    if (end == RunEnd::Lost) return kind.lost;
    return kind.won == ResultUIType::WIN && isTired ? ResultUIType::WINTIRED : kind.won;
}

void RunEnding::SetTypeClient() {
    auto& data = app.Get<BattleData>();
    BattleDataStruct& battle = data.info;
    if (battle.resultClient != ResultUIType::NONE) return;
    const Data& peer = app.Get<Data>();
    const bool isTired = !peer.willRewardAsUnderBattleLimit;
    const RunEnd end = EndOfRun();
    battle.resultClient = TypeOf(data.Kind(), end, app.Get<Fighters>().Me(), isTired);
    battle.brings = ResultOf(data.Kind().brings ? end : RunEnd::Lost, battle.brings, isTired);
}
