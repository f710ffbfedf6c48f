#pragma once
#include <array>
#include <vector>

#include "engine/core/Transform.h"

class Fighters;
class ModelRenderer;

// The surroundings of the glass road on which a new player sleepwalks: other sleepers below it, and
// objects that drift through the dark. They move along with the player, so that there are always
// some ahead.
class PlaneReality final : public Component {
public:
    explicit PlaneReality(Object& object);
    void Update() override;

    void HaveNightmare();  // one of the sleepers near the start glows red

private:
    struct Drifting {
        Transform& transform;
        float height, speed, turnSpeed;  // units, units and degrees a second
    };
    void AddDrifting();
    void Drift(float playerX);
    void MovePods(float playerX);
    Transform& Outermost(bool isLeft) const;

    const Fighters& fighters;
    std::array<ModelRenderer*, 3> pods;
    int area = 0;
    std::vector<Drifting> drifting;
    Transform& moonbeam;  // shines on the player
};
