#pragma once
#include "engine/screen/stage/Figure.h"

// How a fighter's body takes a blow: it flashes, jumps aside and is pressed together. Some light
// lies on it for longer.
class BodyEffects final : public Component {
public:
    explicit BodyEffects(Object& object);  // which has its Figure already
    void Update() override;

    void Flash(glm::vec3 colour);
    // The body jumps aside and back while the blade that has hit it stands still.
    void Jolt(float distance, double seconds);
    // It is pressed down, stays so for as long as the blade stands still, and springs back.
    void Squash(float share, double seconds);

    glm::vec4 glow{0};  // colour and strength
    glm::vec4 tint{0};  // the same, while nothing glows

private:
    glm::vec3 CurrentJolt() const;
    float CurrentSquash() const;

    ModelRenderer& figure;
    const bool isBoss;
    glm::vec4 flash{0};  // as it begins
    double flashedAt, joltedAt;
    float joltDistance = 0;
    double joltSeconds = 0;
    glm::vec3 jolt{0};  // as it is now
    float squash = 0;
    double squashHeldUntil;
};
