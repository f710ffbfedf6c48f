#include "game/combat/Character.h"

#include "engine/core/App.h"

// The speed at which a player's steps look right; other fighters have one of their own.
static constexpr float playerStepSpeed = 5.5f;

Character::Character(Object& object)
    : Component(object),
      transform(*object.Find<Transform>()),
      agent(object.Add<NavAgent>()),
      anim(*this) {
    attribute.refreshed.Listen(*this, [this] { ApplyAttribute(); });
}

float Character::BodyRadius() const { return attribute.final.bodyRadius * transform.scale.x; }

void Character::LoseControl(ControlLoss why, bool isLost) {
    const unsigned bit = 1u << static_cast<unsigned>(why);
    controlLosses = isLost ? controlLosses | bit : controlLosses & ~bit;
}

void Character::ApplyAttribute() {
    const float speed = attribute.final.speed, own = attribute.original.speed;
    agent.speed = speed;
    if (own != 0) anim.SpeedMultiplier(speed / (IsPlayer() ? playerStepSpeed : own));
    if (IsPlayer()) anim.AttackSpeed(attribute.final.attackSpeed);
}
