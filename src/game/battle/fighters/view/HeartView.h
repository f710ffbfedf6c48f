#pragma once
#include "engine/core/Transform.h"

class Player;
class RunningEffect;

// A heart that flies from a player to the companion. Without a companion it flies straight ahead.
// It bursts after a while at the latest.
class HeartView final : public Component {
public:
    HeartView(Object& object, const Player& sender);
    void Update() override;

private:
    void Burst();  // ends the flight of the heart

    const WeakRef<const Player> target;
    Transform& transform;
    const WeakRef<RunningEffect> effect;
    const double heartBurstsAt;
};
