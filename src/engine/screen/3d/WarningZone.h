#pragma once
#include <span>
#include <vector>

#include "engine/screen/3d/Particle.h"

// A warning on the floor. A dashed outline shows where the attack will hit, and it hits when the
// area inside the outline is completely filled.
struct WarningZone {
    enum Kind { Circle, Box, Sector };
    static constexpr glm::vec3 dangerColour{1, 0.16f, 0.24f};  // for attacks on players

    Kind kind = Circle;
    // Radius of a circle or fan, or length of a box. 0: as long as the effect's beam.
    float radiusOrLength = 1;
    float widthOrAngle = 1;            // width of a box, or angle of a fan in degrees
    glm::vec3 offset{0};               // position relative to that of the attack
    float yawDegrees = 0;              // direction relative to that of the attack
    float visibleSecondsAfterHit = 0;  // above 0 if the attack continues to hurt
    glm::vec3 colour = dangerColour;
};

// A warning zone that is shown in a frame. The scale changes the size of the zone, but not that of
// its dashes.
struct ActiveWarningZone {
    WarningZone zone;
    glm::vec3 position{0};
    float yaw = 0;  // radians
    float scale = 1;
    float progress = 0;  // grows from 0 to 1 until the attack hits, then by 1 per second
};

// Adds the particles for all warning zones of a frame. Overlapping zones of the same colour get one
// common outline. `fills` must be drawn with the blend equation GL_MAX, so that colours do not
// add up where zones overlap.
void EmitZoneParticles(std::span<const ActiveWarningZone> zones, std::vector<Particle>& fills,
                       std::vector<Particle>& dashes);
