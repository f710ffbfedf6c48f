#include "game/battle/fighters/view/BodyEffects.h"

#include "game/battle/fighters/Character.h"

static constexpr double longAgo = -100;
static constexpr double flashSeconds = 0.3;
static constexpr float brightest = 0.85f;
// Strength of the highlight on bosses, which replaces the flash: constant hits would hide their
// colours.
static constexpr float litBoss = 1.0f;
static constexpr float springSeconds = 0.5f;

BodyEffects::BodyEffects(Object& object)
    : Component(object),
      figure(*object.Find<ModelRenderer>()),
      isBoss(object.Find<Character>() && object.Find<Character>()->IsBoss()),
      flashedAt(longAgo),
      joltedAt(longAgo),
      squashHeldUntil(longAgo) {}

void BodyEffects::Flash(glm::vec3 colour) {
    flash = glm::vec4(colour, brightest);
    flashedAt = app.loop.clock.time;
    Squash(0.13f, 0);
}

void BodyEffects::Jolt(float distance, double seconds) {
    joltDistance = distance;
    joltSeconds = seconds;
    joltedAt = app.loop.clock.time;
}

void BodyEffects::Squash(float share, double seconds) {
    const auto* fighter = object.Find<Character>();
    // Large fighters are squashed less.
    squash = share / std::max(1.0f, fighter ? fighter->Height() / 2 : 1);
    squashHeldUntil = app.loop.clock.time + seconds;
}

void BodyEffects::Update() {
    const auto passed = static_cast<float>((app.loop.clock.time - flashedAt) / flashSeconds);
    const float left = std::max(1 - passed * passed, 0.0f), strength = flash.a * left;
    const glm::vec4& lasting = glow.a > 0 ? glow : tint;
    const bool isWhole = !isBoss && strength > lasting.a;
    figure.flash = isWhole ? glm::vec4(glm::vec3(flash), strength) : lasting;
    if (isBoss) figure.highlight = litBoss * left * left;

    const glm::vec3 now = CurrentJolt();
    figure.lift += now - jolt;
    jolt = now;
    figure.squash = CurrentSquash();
}

float BodyEffects::CurrentSquash() const {
    const auto passed = static_cast<float>(app.loop.clock.time - squashHeldUntil);
    if (passed < 0) return squash;
    return passed > springSeconds ? 0 : squash * std::cos(20 * passed) * std::exp(-9 * passed);
}

// The body jumps to the right of the screen, then to the left and back.
glm::vec3 BodyEffects::CurrentJolt() const {
    const double passed = app.loop.clock.time - joltedAt;
    if (passed >= 0.8 * joltSeconds) return glm::vec3(0);
    const float aside = passed < 0.4 * joltSeconds ? joltDistance : -joltDistance / 2;
    const Transform& transform = *object.Find<Transform>();
    return inverse(transform.WorldRotation()) * glm::vec3(aside, 0, 0) / transform.scale.x;
}
