#include "game/battle/snowballs/Firework.h"

#include "engine/core/Easing.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"

static constexpr float range = 5;  // units; final diameter of the cloud
static constexpr double growSeconds = 1, burnSeconds = 4, fadeSeconds = 1;
static constexpr double timeDamageInterval = 0.32;
static constexpr float leeway = 1;  // units

Firework::Firework(Object& object, Player& thrower, glm::vec3 to)
    : Component(object),
      transform(*object.Find<Transform>()),
      thrower(thrower),
      from(transform.position),
      to(to),
      launchedAt(app.loop.clock.time) {}

void Firework::Update() {
    const double age = app.loop.clock.time - launchedAt;
    const double share = std::min(age / flightSeconds, 1.0);
    transform.position = glm::mix(from, to, static_cast<float>(EaseOut(share)));
    if (age < flightSeconds) return;
    if (age < flightSeconds + burnSeconds) {
        stage.Set(Stage::Burns);
        return Burn();
    }
    stage.Set(Stage::Fades);
    if (age > flightSeconds + burnSeconds + fadeSeconds) object.Destroy();
}

float Firework::Width() const {
    const double age = app.loop.clock.time - launchedAt - flightSeconds;
    return range * static_cast<float>(EaseOut(std::clamp(age / growSeconds, 0.0, 1.0)));
}

// Hits the other player at regular intervals while that player is in the cloud. Only that player's
// own client reports the hits.
void Firework::Burn() {
    burnsAt += burnsAt == 0 ? app.loop.clock.time + timeDamageInterval : 0;
    if (!thrower || app.loop.clock.time < burnsAt) return;
    burnsAt += timeDamageInterval;
    Player* other = thrower->Companion();
    if (other && IsInCircle(transform, *other, Width() / 2))
        thrower->ClientDamage(*other, AttackType::FIREWORK);
}

bool Firework::IsPlausibleHit(const Character& who) const {
    return stage.Get() != Stage::Flies &&
           who.positionHistory.WasWithin(to, range / 2 + who.BodyRadius() + leeway);
}
