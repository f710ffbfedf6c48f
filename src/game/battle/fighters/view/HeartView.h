#pragma once
#include "engine/core/Transform.h"

class Player;
class RunningEffect;

// A heart symbol that flies from a player to the companion and bursts there. Without a companion it
// flies straight ahead and bursts after some seconds.
class HeartView final : public Component {
public:
    HeartView(Object& object, const Player& sender);
    void Update() override;

private:
    void Burst();

    const WeakRef<const Player> target;  // the companion, to whom the heart flies
    Transform& transform;
    const WeakRef<RunningEffect> effect;
    const double heartBurstsAt;
};
