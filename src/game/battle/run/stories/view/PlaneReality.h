#pragma once
#include <array>

#include "engine/core/Transform.h"

class Fighters;
class Figure;

// Those who sleep below the glass road. There are always some ahead of who walks on it.
class PlaneReality final : public Component {
public:
    explicit PlaneReality(Object& object);
    void Update() override;

    void HaveNightmare();  // one of them, near the start

private:
    Transform& Outermost(bool isLeft) const;

    const Fighters& fighters;
    std::array<Figure*, 3> pods;
    int area = 0;
};
