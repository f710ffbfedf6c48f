#pragma once
#include "game/battle/rooms/view/RoomThemes.h"

// Computes the colours of a room's floor: soft patches of other colours, a worn path to the door,
// and darker places beside edges and obstacles.
class FloorPaint {
public:
    FloorPaint(const RoomDefinition& site, const RoomTheme& look);

    glm::vec3 ColourAt(glm::vec3 place, glm::vec3 colour) const;

private:
    void FindPath();
    float WearAt(glm::vec2 place) const;  // how much of the path's colour is visible here, 0 to 1
    float OcclusionAt(glm::vec2 place) const;

    const RoomDefinition& site;
    const RoomTheme& theme;
    std::vector<glm::vec2> path;  // points (x and z) from the door to the start, one for each cell
};
