#pragma once
#include <span>
#include <vector>

#include "engine/screen/3d/Particle.h"

// A warning on the floor. It looks the same for all attacks: a dashed outline shows where the
// attack will hit, and it hits when the area inside the outline is completely filled. Red zones
// hurt players, blue ones hurt enemies, and green ones heal. A zone can have any shape that a hit
// test has.
struct WarningZone {
    enum Kind { Circle, Box, Sector };
    static constexpr glm::vec3 dangerColour{1, 0.16f, 0.24f};

    Kind kind = Circle;
    // `radiusOrLength` is the radius of a circle or fan, or the length of a box. `widthOrAngle` is
    // the width of a box, or the angle of a fan in degrees.
    float radiusOrLength = 1, widthOrAngle = 1;
    glm::vec3 offset{0};
    float yawDegrees = 0;
    float visibleSecondsAfterHit =
        0;  // seconds for which the zone continues to hurt after the first hit
    glm::vec3 colour = dangerColour;
};

// A warning zone that is shown in a frame. The scale changes the size of the zone, but not that of
// its dashes.
struct ActiveWarningZone {
    WarningZone zone;
    glm::vec3 position{0};
    float yaw = 0;  // radians
    float scale = 1;
    // 0 when the warning starts, 1 when the attack hits, then 1 + seconds since the hit.
    float progress = 0;
};

// Adds the particles for all warning zones of a frame. Overlapping zones of the same colour get one
// common outline. `fills` must be drawn so that only the strongest particle is visible where
// several overlap.
void EmitZoneParticles(std::span<const ActiveWarningZone> zones, std::vector<Particle>& fills,
                       std::vector<Particle>& dashes);
