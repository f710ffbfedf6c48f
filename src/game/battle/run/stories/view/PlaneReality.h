#pragma once
#include <array>
#include <vector>

#include "engine/core/Transform.h"

class Fighters;
class ModelRenderer;

// The surroundings of the glass road on which a new player sleepwalks: other sleeping people below
// the road, and objects that drift through the dark. Those that the player has passed reappear
// ahead.
class PlaneReality final : public Component {
public:
    explicit PlaneReality(Object& object);
    void Update() override;

    void ShowNightmare();  // two capsules with sleeping people near the start glow red

private:
    struct DriftingObject {
        Transform& transform;
        float height, speed, turnSpeed;  // units, units a second, degrees a second
    };
    void AddDriftingObjects();
    void MoveDriftingObjects(float playerX);
    void MovePodsWithPlayer(float playerX);  // pods: capsules in which people sleep
    Transform& FindOutermostPodWithSleepers(bool isLeft) const;

    const Fighters& fighters;
    std::array<ModelRenderer*, 3> podsWithSleepers;
    int playerRoadSection = 0;  // sections are 8 units long
    std::vector<DriftingObject> driftingObjects;
    Transform& moonbeam;
};
