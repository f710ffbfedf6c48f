#pragma once
#include "engine/core/Transform.h"

class Fighters;

// A curtain of water before a stone. It bubbles where somebody puts a hand in.
class Waterfall final : public Component {
public:
    explicit Waterfall(Object& object);
    void Update() override;

private:
    const Fighters& fighters;
    const Transform& transform;
    bool isTouched = false;
};
