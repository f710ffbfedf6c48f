#pragma once
#include <array>

#include "engine/net/NetCall.h"

class Character;
class Treasures;

// Masks that circle their owner and bite whom they touch; then they rest for a moment.
class Hannyas final : public NetComponent {
public:
    Hannyas(Object& object, Character& owner);
    void Update() override;

    std::size_t Count() const;  // 0 without the treasure
    float Size() const;         // of a mask
    glm::vec3 PlaceOf(std::size_t mask) const;
    float YawOf(std::size_t mask) const;  // it looks ahead on its way
    bool IsOnCooldown(std::size_t mask) const;

    static constexpr std::size_t maxMasks = 4;
    Event<> foeBitten;  // on clients, for who hears them

private:
    void Bite(std::size_t mask);
    void HandleBite(std::int32_t mask, float ringAngle);

    ClientRpc<std::int32_t, float> BiteClientRpc{*this, &Hannyas::HandleBite};

    Character& owner;
    const Treasures& treasures;
    float angle = 0;  // of the first, in degrees
    std::array<double, maxMasks> cooldownEndsAt{};
};
