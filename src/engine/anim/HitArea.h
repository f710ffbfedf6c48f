#pragma once

// An area on the ground in which an attack hits, relative to the position and direction of the
// attacker or of another object, such as a projectile or a trap. Lengths are in world units; they
// are not scaled with the attacker.
struct HitArea {
    enum Kind { Circle, Box, Sector };

    Kind kind = Circle;
    float radiusOrLength = 0;  // radius of a circle or sector; length of a box that starts at x, z
    float widthOrAngle = 0;    // width of a box, or angle of a sector in degrees
    float x = 0, z = 0, yawDegrees = 0;

    HitArea WidenedBy(float margin) const {  // a negative margin makes the area smaller
        HitArea widened = *this;
        widened.radiusOrLength = radiusOrLength + margin > 0 ? radiusOrLength + margin : 0;
        if (kind == Box)
            widened.widthOrAngle = widthOrAngle + 2 * margin > 0 ? widthOrAngle + 2 * margin : 0;
        return widened;
    }
};
