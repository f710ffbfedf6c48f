#pragma once
#include "game/battle/rooms/view/RoomLooks.h"

// What sun, feet and years have left on the floor of a room: soft patches of other colours, a worn
// way to the door, and shade beside the edge and whatever stands there.
class FloorPaint {
public:
    FloorPaint(const RoomSite& site, const RoomLook& look);

    glm::vec3 At(glm::vec3 place, glm::vec3 colour) const;

private:
    void FindWay();
    float Worn(glm::vec2 place) const;  // 0 to 1, as all of these
    float Hollow(glm::vec2 place) const;

    const RoomSite& site;
    const RoomLook& look;
    std::vector<glm::vec2> way;  // from cell to cell, x and z
};
