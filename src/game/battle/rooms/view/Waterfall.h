#pragma once
#include "engine/core/Transform.h"

class Fighters;

// A waterfall in front of a stone. It bubbles when a player touches it.
class Waterfall final : public Component {
public:
    explicit Waterfall(Object& object);
    void Update() override;

private:
    const Fighters& fighters;
    const Transform& transform;
    bool isTouchedByPlayer = false;
};
