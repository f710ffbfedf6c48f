#pragma once
#include "game/battle/rooms/view/RoomThemes.h"

// Computes the colours of a room's floor: soft patches of other colours, a worn path to the door,
// and darker places beside edges and obstacles.
class FloorPaint {
public:
    FloorPaint(const RoomDefinition& definition, const RoomTheme& theme);

    // Returns the colour of the floor at this position. `colour`: the colour without patches,
    // path and shadows.
    glm::vec3 GetFloorColourAt(glm::vec3 position, glm::vec3 colour) const;

private:
    void FindPathToDoor();
    float GetPathStrengthAt(glm::vec2 position) const;  // how visible the worn path is, 0 to 1
    // how much edges and obstacles darken the floor
    float GetOcclusionAt(glm::vec2 position) const;

    const RoomDefinition& definition;
    const RoomTheme& theme;
    std::vector<glm::vec2> path;  // points (x and z) from the door to the start, one for each cell
};
