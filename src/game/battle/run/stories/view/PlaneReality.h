#pragma once
#include <array>
#include <vector>

#include "engine/core/Transform.h"

class Fighters;
class ModelRenderer;

// What is around the quilt on which a new player walks asleep: others who sleep below it, and what
// drifts by in the dark. There are always some ahead of the player.
class PlaneReality final : public Component {
public:
    explicit PlaneReality(Object& object);
    void Update() override;

    void HaveNightmare();  // one of the sleepers, near the start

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
    Transform& moonbeam;  // over the player
};
