#pragma once
#include "engine/core/Transform.h"

class Player;
class RunningEffect;

// A heart on its way to the companion. Without one it flies ahead, and bursts after a while.
class HeartView final : public Component {
public:
    HeartView(Object& object, const Player& sender);
    void Update() override;

private:
    void Burst();

    const WeakRef<const Player> target;
    Transform& transform;
    const WeakRef<RunningEffect> heart;
    const double burstsAt;
};
