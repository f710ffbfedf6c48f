#pragma once
#include "game/battle/rooms/view/RoomLooks.h"

// What sun, feet and years have left on the floor of a room: soft patches of other colours, a worn
// way to the door, and shade beside the edge and whatever stands there.
class FloorPaint {
public:
    FloorPaint(const RoomDefinition& site, const RoomTheme& look);

    glm::vec3 ColourAt(glm::vec3 place, glm::vec3 colour) const;

private:
    void FindPath();
    float WearAt(glm::vec2 place) const;  // 0 to 1, as all of these
    float OcclusionAt(glm::vec2 place) const;

    const RoomDefinition& site;
    const RoomTheme& theme;
    std::vector<glm::vec2> path;  // from cell to cell, x and z
};
