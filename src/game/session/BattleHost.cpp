#include "game/session/BattleHost.h"

#include "game/session/BattleNetManager.h"

// After a longer halt the frames missed are dropped: battles slow down instead of choking.
static constexpr double patience = 0.1;

App& BattleHost::Open() { return *battles.emplace_back(std::make_unique<App>()); }

double BattleHost::Play(double now) {
    if (now < due) return due;
    const double passed = playedAt == 0 ? Clock::step : now - playedAt;
    playedAt = now;
    due = std::max(due + Clock::step, now - patience);
    for (const auto& battle : battles) battle->Frame(passed);
    std::erase_if(battles, [](const std::unique_ptr<App>& battle) {
        const auto* manager = battle->Find<BattleNetManager>();
        return manager && manager->IsOver();
    });
    return due;
}
