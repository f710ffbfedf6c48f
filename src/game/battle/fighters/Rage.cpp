#include "game/battle/fighters/Rage.h"

#include <algorithm>

#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Character.h"

static constexpr int maxPoints = 100;
static constexpr double rageSeconds = 10;
static constexpr float bonusFraction = 0.3f;

Rage::Rage(Object& object, Character& character) : NetComponent(object), character(character) {}

void Rage::AddRagePoints(int points) {
    if (isRaging.Get() || character.IsDead() || !character.FightsAsPlayer()) return;
    mpState.Set({std::min(mpState.Get().mp + points, maxPoints)});
    if (mpState.Get().mp == maxPoints) StartRage();
}

void Rage::StartRage() {
    rageEndsAt = app.loop.clock.time + rageSeconds;
    ResumeUpdates();
    character.bonuses.Set({BonusSourceKind::Rage},
                          {.attack = bonusFraction, .speed = bonusFraction});
    isRaging.Set(true);
}

void Rage::ExtendRage(double extraSeconds) { *rageEndsAt += extraSeconds; }

void Rage::Update() {
    if (!rageEndsAt) return PauseUpdates();
    if (app.loop.clock.time >= *rageEndsAt) EndRage();
}

void Rage::EndRage() {
    if (!rageEndsAt) return;
    rageEndsAt.reset();
    isRaging.Set(false);
    mpState.Set({});
    character.bonuses.Clear({BonusSourceKind::Rage});
}
