#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/Snowballer.h"

// Views for the objects of a snowball fight. Each belongs to an object of its own.

// A red envelope. It floats above the ground until a player picks it up, and then flies to the
// player.
class EnvelopeView final : public Component {
public:
    EnvelopeView(Object& object, glm::vec3 spawnPosition);
    void Update() override;
    void FlyToPlayer(const Transform& player);

private:
    Transform& transform;
    const glm::vec3 spawnPosition;
    const double envelopeSpawnedAt;
    std::optional<glm::vec3> flightTarget;  // set when it is picked up
    double envelopePickedAt = 0;
    const WeakRef<RunningEffect> effect;  // glow of the envelope
};

class FireworkView final : public Component {
public:
    explicit FireworkView(Object& object);  // `object` must already have a Firework
    void Update() override;

private:
    const Firework& firework;
    const double fireworkLaunchedAt;
    WeakRef<RunningEffect> rocketEffect, cloudEffect;
};

class CatView final : public Component {
public:
    CatView(Object& object, const CatThrow& thrownCat);
    void Update() override;

private:
    float ComputeYaw(double age) const;

    Transform& transform;
    const CatThrow catThrow;
    const double catThrownAt;
    // 1 or -1, depending on the side from which this client's player sees the field; reverses the
    // rotation
    const float catRotationSign;
    const WeakRef<RunningEffect> effect;
};
