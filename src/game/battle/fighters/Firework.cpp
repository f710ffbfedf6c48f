#include "game/battle/fighters/Firework.h"

#include "engine/core/Easing.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"

static constexpr float maxCloudWidth = 5;  // units; final diameter of the cloud
static constexpr double growSeconds = 1, burnSeconds = 4, fadeSeconds = 1;
static constexpr double timeDamageInterval = 0.32;
static constexpr float positionTolerance = 1;  // units; tolerance for the position of the player

Firework::Firework(Object& object, Player& fireworkThrower, glm::vec3 targetPosition)
    : Component(object),
      transform(*object.Find<Transform>()),
      fireworkThrower(fireworkThrower),
      startPosition(transform.position),
      targetPosition(targetPosition),
      fireworkLaunchedAt(app.loop.clock.time) {}

void Firework::Update() {
    const double age = app.loop.clock.time - fireworkLaunchedAt;
    const double progress = std::min(age / flightSeconds, 1.0);
    transform.position =
        glm::mix(startPosition, targetPosition, static_cast<float>(EaseOut(progress)));
    if (age < flightSeconds) return;
    if (age < flightSeconds + burnSeconds) {
        phase.Set(Phase::Burning);
        return HitOpponent();
    }
    phase.Set(Phase::Fading);
    if (age > flightSeconds + burnSeconds + fadeSeconds) object.Destroy();
}

float Firework::GetCloudWidth() const {
    const double age = app.loop.clock.time - fireworkLaunchedAt - flightSeconds;
    return maxCloudWidth * static_cast<float>(EaseOut(std::clamp(age / growSeconds, 0.0, 1.0)));
}

// Hits the other player at regular intervals while that player is in the cloud.
void Firework::HitOpponent() {
    nextFireworkHitAt += nextFireworkHitAt == 0 ? app.loop.clock.time + timeDamageInterval : 0;
    if (!fireworkThrower || app.loop.clock.time < nextFireworkHitAt) return;
    nextFireworkHitAt += timeDamageInterval;
    Player* opponent = fireworkThrower->Companion();
    if (opponent && IsInCircle(transform, *opponent, GetCloudWidth() / 2))
        fireworkThrower->ClientDamage(*opponent, AttackType::FIREWORK);
}

bool Firework::IsPlausibleHit(const Character& fighter) const {
    return phase.Get() != Phase::Flying &&
           fighter.positionHistory.WasWithinDistance(
               targetPosition, maxCloudWidth / 2 + fighter.GetBodyRadius() + positionTolerance);
}
