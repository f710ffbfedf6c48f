#include "game/battle/run/BattleHost.h"

#include "game/battle/run/BattleNetManager.h"

// After a longer halt the frames missed are dropped: battles slow down instead of choking.
static constexpr double patience = 0.1;

void BattleHost::Add(std::unique_ptr<App> battle, std::function<void(const App&)> whenOver) {
    battles.push_back({std::move(battle), std::move(whenOver)});
}

double BattleHost::Play(double now) {
    if (now < due) return due;
    const double passed = playedAt == 0 ? Clock::step : now - playedAt;
    playedAt = now;
    due = std::max(due + Clock::step, now - patience);
    for (const Battle& battle : battles) battle.app->Frame(passed);
    std::erase_if(battles, [](const Battle& battle) {
        const bool isOver = battle.app->Get<BattleNetManager>().IsOver();
        if (isOver) battle.whenOver(*battle.app);
        return isOver;
    });
    return due;
}
