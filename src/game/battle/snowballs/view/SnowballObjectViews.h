#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/Snowballer.h"

// A red envelope. It floats above the ground until a player picks it up. Then it flies a short way
// towards the player and shrinks to nothing.
class EnvelopeView final : public Component {
public:
    EnvelopeView(Object& object, glm::vec3 spawnPosition);
    void Update() override;
    void FlyToPlayer(const Transform& player);

private:
    Transform& transform;
    const glm::vec3 spawnPosition;
    const double envelopeSpawnedAt;
    // The point to which the envelope flies. Empty until a player has picked it up.
    std::optional<glm::vec3> flightTarget;
    double envelopePickedAt = 0;
    const WeakRef<RunningEffect> effect;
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
    const float catRotationSign;  // 1 or -1, different for the two players
    const WeakRef<RunningEffect> effect;
};
