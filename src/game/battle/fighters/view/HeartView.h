#pragma once
#include "engine/core/Transform.h"

class Player;
class RunningEffect;

// A heart symbol that flies from a player towards the companion, or straight ahead if there is
// none. It bursts when it arrives, at the latest after two seconds.
class HeartView final : public Component {
public:
    HeartView(Object& object, const Player& sender);
    void Update() override;

private:
    void Burst();

    const WeakRef<const Player> target;
    Transform& transform;
    const WeakRef<RunningEffect> effect;
    const double heartBurstsAt;
};
