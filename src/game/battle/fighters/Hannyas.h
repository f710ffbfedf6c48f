#pragma once
#include <array>

#include "engine/net/RemoteCall.h"

class Character;
class Treasures;

// Masks that circle around their owner and bite enemies that they touch. After a bite, a mask
// cannot bite for a moment, but continues to circle.
class Hannyas final : public NetComponent {
public:
    Hannyas(Object& object, Character& owner);
    void Update() override;

    std::size_t GetMaskCount() const;  // 0 without the treasure AngryMasks
    float GetMaskSize() const;         // diameter of a mask in units
    glm::vec3 GetMaskPosition(std::size_t maskIndex) const;
    // degrees; each mask looks in the direction of its movement
    float GetMaskYaw(std::size_t maskIndex) const;
    bool IsMaskOnCooldown(std::size_t maskIndex) const;

    static constexpr std::size_t maxMasks = 4;
    Event<> foeBitten;  // emitted on each peer

private:
    void BiteEnemiesTouchingMask(std::size_t maskIndex);
    // Called on each peer after a bite. `newCircleAngle` is the server's `maskCircleAngle`.
    void HandleMaskBite(std::int32_t maskIndex, float newCircleAngle);

    ClientRpc<std::int32_t, float> MaskBiteClientRpc{*this, &Hannyas::HandleMaskBite};

    Character& owner;
    const Treasures& treasures;
    float maskCircleAngle = 0;  // position of the first mask on the circle, in degrees
    std::array<double, maxMasks> maskCooldownEndsAt{};
};
