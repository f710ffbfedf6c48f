#pragma once
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/snowballs/Snowballer.h"

// What a snowball fight brings into the room, each on an object of its own.

// A red envelope bobs over the ground until it flies to its player.
class EnvelopeView final : public Component {
public:
    EnvelopeView(Object& object, glm::vec3 place);
    void Update() override;
    void FlyTo(const Transform& player);

private:
    Transform& transform;
    const glm::vec3 place;
    const double fellAt;
    std::optional<glm::vec3> goal;  // once it is picked up
    double pickedAt = 0;
    const WeakRef<RunningEffect> effect;
};

class FireworkView final : public Component {
public:
    explicit FireworkView(Object& object);  // which has its Firework
    void Update() override;

private:
    const Firework& firework;
    const double launchedAt;
    WeakRef<RunningEffect> rocket, cloud;
};

class CatView final : public Component {
public:
    CatView(Object& object, const CatThrow& cat);
    void Update() override;

private:
    float Yaw(double age) const;

    Transform& transform;
    const CatThrow cat;
    const double thrownAt;
    const float side;  // from which its player sees it: it turns the other way round, too
    const WeakRef<RunningEffect> effect;
};
