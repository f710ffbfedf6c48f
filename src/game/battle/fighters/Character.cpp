#include "game/battle/fighters/Character.h"

#include "engine/core/App.h"

// The speed at which a player's steps look right; other fighters have one of their own.
static constexpr float playerStepSpeed = 5.5f;

Character::Character(Object& object)
    : Component(object),
      transform(*object.Find<Transform>()),
      agent(object.Add<NavAgent>()),
      anim(*this) {
    if (const auto* animator = object.Find<Animator>()) {
        transform.scale = glm::vec3(animator->machine.size);
        agent.radius = animator->machine.radius * animator->machine.size;
    }
    attribute.original.bodyRadius = agent.radius / transform.scale.x;
    attribute.refreshed.Listen(*this, [this] { ApplyAttribute(); });
    mount.Watch(*this, [this](MountType type) { anim.Mount(static_cast<int>(type)); });
}

void Character::Update() {
    const double now = app.loop.clock.time, passed = app.loop.clock.Delta();
    if (turnEnds == 0 || passed == 0) return;
    const float way = std::remainder(yawGoal - transform.Yaw(), 360.0f);
    const double left = turnEnds - now + passed;
    transform.SetYaw(transform.Yaw() + way * static_cast<float>(std::min(1.0, passed / left)));
    if (now >= turnEnds) turnEnds = 0;
}

float Character::BodyRadius() const { return attribute.final.bodyRadius * transform.scale.x; }

void Character::LookAt(glm::vec3 point, double seconds) {
    const glm::vec3 way = point - transform.WorldPosition();
    if (way.x == 0 && way.z == 0) return;
    yawGoal = glm::degrees(std::atan2(way.x, way.z));
    turnEnds = app.loop.clock.time + seconds;
}

static void SetBit(unsigned& bits, ControlLoss why, bool on) {
    const unsigned bit = 1u << static_cast<unsigned>(why);
    bits = on ? bits | bit : bits & ~bit;
}

void Character::LoseControl(ControlLoss why, bool isLost) { SetBit(controlLosses, why, isLost); }

void Character::Freeze(ControlLoss why, bool isFrozen) {
    LoseControl(why, isFrozen);
    SetBit(freezes, why, isFrozen);
    if (isFrozen) Walk(false);
    anim.Speed(freezes != 0 || isDead ? 0 : 1);
}

void Character::ApplyAttribute() {
    const float speed = attribute.final.speed, own = attribute.original.speed;
    agent.speed = speed;
    if (own != 0) anim.SpeedMultiplier(speed / (IsPlayer() ? playerStepSpeed : own));
    if (IsPlayer()) anim.AttackSpeed(attribute.final.attackSpeed);
}
