#include "game/battle/run/Truce.h"

#include "game/battle/fighters/Character.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"

static constexpr double seconds = 3;

static void GiveUp(const BattleScene& scene) {
    for (const Ref<Character>& enemy : scene.listEnemy)
        if (enemy) enemy->Take(enemy->hpState.Get().hp, 0);
}

void Truce::Start() {
    const auto begin = [this] {
        app.loop.Delay(*this, seconds, [this] { GiveUp(app.Get<BattleScene>()); });
    };
    app.Get<BattleNetManager>().passStarted.Listen(*this, begin);
    if (app.Get<BattleScene>().readyToBattle) begin();
}
