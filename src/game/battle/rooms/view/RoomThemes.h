#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "engine/screen/3d/Camera.h"
#include "engine/screen/3d/Palette.h"
#include "game/battle/rooms/RoomPlan.h"

struct RoomTheme {  // light, colours and small decorations of a map or of a special room
    struct TileTheme {
        glm::vec3 colour{1};
        std::string decorModel;  // name of a flat model on top of the tile; can be empty
    };
    struct ScatteredModel {
        // chance that a free tile, or an edge of the floor, gets this model, 0 to 1
        float spawnChance;
        std::string model;
    };
    struct FloorTint {  // a colour that is mixed into the floor's colour
        glm::vec3 colour{1};
        float tintStrength = 0;  // how much of this colour is mixed in, 0 to 1
        float size = 1;          // scale of the soft patches of this colour on the floor
    };

    Atmosphere atmosphere;
    std::map<int, TileTheme> tiles;  // by the number in the name of the floor tile's model
    std::vector<ScatteredModel> scattered;
    std::vector<ScatteredModel> edgeModels;
    std::vector<FloorTint> floorTints;
    FloorTint path;              // worn path from the start to the door
    float ambientOcclusion = 0;  // how much darker the floor is beside edges and obstacles, 0 to 1
    float tileSeamDarkness = 0.07f;  // how much darker the lines between the tiles are, 0 to 1
    std::string ambientEffect;       // endless effect in the whole room; can be empty
    std::string finalBossEffect;     // effect that is played when the last boss of the battle dies
};

class RoomThemes {
public:
    RoomThemes(const std::filesystem::path& file, const Palette& palette);  // throws ContentError

    const RoomTheme& Get(const std::string& name) const;  // throws ContentError
    const RoomTheme& Get(const RoomDefinition& site) const;

private:
    std::map<std::string, RoomTheme> themes;
};
