#pragma once
#include "engine/screen/3d/ModelRenderer.h"

// Effects on a fighter's body that show hits: a flash, a jump aside and a squash. The body can also
// have a lasting colour.
class BodyEffects final : public Component {
public:
    explicit BodyEffects(Object& object);  // `object` must already have a ModelRenderer
    void Update() override;

    void FlashBody(glm::vec3 colour);
    // Makes the body jump to one side, to the other and back. `distance` is in units. The body is
    // back shortly before `seconds` have passed.
    void JoltBody(float distance, double seconds);
    // Squashes the body by this fraction, keeps it squashed for some seconds and lets it spring
    // back.
    void SquashBody(float fraction, double seconds);

    glm::vec4 glow{0};  // lasting colour; alpha is its strength
    glm::vec4 tint{0};  // another lasting colour; `glow` hides it

private:
    glm::vec3 GetBodyJoltOffset() const;
    float GetSquashFraction() const;

    ModelRenderer& figure;
    const bool isBoss;
    glm::vec4 flash{0};  // colour and initial strength
    double flashedAt, joltedAt;
    float joltDistance = 0;
    double joltSeconds = 0;
    glm::vec3 joltOffset{0};
    float squashAmount = 0;
    double squashHeldUntil;  // when the squashed body starts to spring back
};
