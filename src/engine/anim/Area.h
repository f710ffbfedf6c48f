#pragma once

// Ground on which a blow lands, seen from where it strikes. In units, whatever the actor's size.
struct HitArea {
    enum Kind { Circle, Box, Fan };

    Kind kind = Circle;
    float size = 0;          // radius of a circle or fan, length of a box that lies ahead
    float widthOrAngle = 0;  // width of a box, degrees of a fan
    float x = 0, z = 0, turn = 0;

    HitArea Widened(float by) const {  // or narrowed
        HitArea wide = *this;
        wide.size = size + by > 0 ? size + by : 0;
        if (kind == Box) wide.widthOrAngle = widthOrAngle + 2 * by > 0 ? widthOrAngle + 2 * by : 0;
        return wide;
    }
};
