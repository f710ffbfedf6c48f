#pragma once
#include "engine/anim/Machine.h"
#include "game/battle/fighters/HitAreas.h"

// Whether a blow that starts there lands on the defender.
inline bool Reaches(const Area& area, const Transform& from, const Character& defender) {
    switch (area.kind) {
        case Area::Circle:
            return IsInCircle(from, defender, area.size);
        case Area::Box:
            return IsInRectangle(area.across, area.size, from, defender);
        case Area::Fan:
            return IsInUmbrella(from, defender, area.across, area.size);
    }
    return false;
}
