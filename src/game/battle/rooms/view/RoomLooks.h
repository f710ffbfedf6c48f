#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "engine/screen/stage/Camera.h"
#include "engine/screen/stage/Palette.h"
#include "game/battle/rooms/RoomPlan.h"

// What a map looks like, besides the pieces that stand there.
struct RoomTheme {
    struct Tile {
        glm::vec3 colour{1};
        std::string decor;  // a flat model on top
    };
    struct Scattered {
        float chance;  // on a free tile
        std::string model;
    };
    struct Tone {  // a colour laid over those of the floor
        glm::vec3 colour{1};
        float strength = 0, size = 1;  // of soft patches, in units
    };

    Atmosphere atmosphere;
    std::map<int, Tile> tiles;                 // by the number of the floor's material
    std::vector<Scattered> scattered, fringe;  // the second along the edges of the floor
    std::vector<Tone> tones;
    Tone way;                     // from the start to the door
    float ambientOcclusion = 0;   // how much darker it is beside the edge and what stands there
    float seam = 0.07f;           // how dark the lines between tiles are
    std::string ambientEffect;    // an endless effect around the players
    std::string finalBossEffect;  // what the hall does when its last boss falls
};

class RoomThemes {
public:
    RoomThemes(const std::filesystem::path& file, const Palette& palette);  // throws ContentError

    const RoomTheme& Get(const std::string& name) const;  // throws ContentError
    const RoomTheme& Get(const RoomDefinition& site) const;

private:
    std::map<std::string, RoomTheme> looks;
};
