#include "game/battle/fighters/view/BodyEffects.h"

#include "game/battle/fighters/Character.h"

static constexpr double neverTime = -100;
static constexpr double flashSeconds = 0.3;
static constexpr float maxFlashStrength = 0.85f;
// Fighters that are hit flash: their whole body takes another colour for a moment. A boss is hit so
// often that this would hide its own colours, so it only gets a highlight of this strength.
static constexpr float bossHighlightStrength = 1.0f;
static constexpr float springSeconds = 0.5f;

BodyEffects::BodyEffects(Object& object)
    : Component(object),
      figure(*object.Find<ModelRenderer>()),
      isBoss(object.Find<Character>() && object.Find<Character>()->IsBoss()),
      flashedAt(neverTime),
      joltedAt(neverTime),
      squashHeldUntil(neverTime) {}

void BodyEffects::FlashBody(glm::vec3 colour) {
    flash = glm::vec4(colour, maxFlashStrength);
    flashedAt = app.loop.clock.time;
    SquashBody(0.13f, 0);
}

void BodyEffects::JoltBody(float distance, double seconds) {
    joltDistance = distance;
    joltSeconds = seconds;
    joltedAt = app.loop.clock.time;
}

void BodyEffects::SquashBody(float fraction, double seconds) {
    const auto* fighter = object.Find<Character>();
    // Large fighters are squashed less.
    squashAmount = fraction / std::max(1.0f, fighter ? fighter->GetHeight() / 2 : 1);
    squashHeldUntil = app.loop.clock.time + seconds;
}

void BodyEffects::Update() {
    const auto progress = static_cast<float>((app.loop.clock.time - flashedAt) / flashSeconds);
    const float remaining = std::max(1 - progress * progress, 0.0f), strength = flash.a * remaining;
    const glm::vec4& lasting = glow.a > 0 ? glow : tint;
    const bool showsFlash = !isBoss && strength > lasting.a;
    figure.flashColour = showsFlash ? glm::vec4(glm::vec3(flash), strength) : lasting;
    if (isBoss) figure.extraBrightness = bossHighlightStrength * remaining * remaining;

    const glm::vec3 newJolt = GetBodyJoltOffset();
    figure.offset += newJolt - joltOffset;
    joltOffset = newJolt;
    figure.squashAmount = GetSquashFraction();
}

float BodyEffects::GetSquashFraction() const {
    const auto elapsed = static_cast<float>(app.loop.clock.time - squashHeldUntil);
    if (elapsed < 0) return squashAmount;
    return elapsed > springSeconds ? 0
                                   : squashAmount * std::cos(20 * elapsed) * std::exp(-9 * elapsed);
}

// The body jumps to the right of the screen, then to the left and back.
glm::vec3 BodyEffects::GetBodyJoltOffset() const {
    const double elapsed = app.loop.clock.time - joltedAt;
    if (elapsed >= 0.8 * joltSeconds) return glm::vec3(0);
    const float offset = elapsed < 0.4 * joltSeconds ? joltDistance : -joltDistance / 2;
    const Transform& transform = *object.Find<Transform>();
    return inverse(transform.WorldRotation()) * glm::vec3(offset, 0, 0) / transform.scale.x;
}
