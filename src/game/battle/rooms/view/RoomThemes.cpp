#include "game/battle/rooms/view/RoomThemes.h"

#include "engine/core/Archive.h"
#include "engine/core/Tokenizer.h"

static void ReadThemeLine(Tokenizer& line, const Palette& palette, RoomTheme& theme) {
    const std::string keyword = line.Next();
    Atmosphere& atmosphere = theme.atmosphere;
    if (keyword == "sky") {
        atmosphere.skyBottomColour = palette[line.Next()];
        atmosphere.skyTopColour = palette[line.Next()];
    } else if (keyword == "light") {
        atmosphere.lightColour = line.ReadNextVec3();
    } else if (keyword == "shade") {
        atmosphere.shadeColour = line.ReadNextVec3();
    } else if (keyword == "rim") {
        atmosphere.rimLightColour = line.ReadNextVec3();
    } else if (keyword == "sun") {
        atmosphere.sunDirection = line.ReadNextVec3();
    } else if (keyword == "fog") {
        atmosphere.fogDepth = line.ReadNextFloat();
    } else if (keyword == "water") {
        atmosphere.waterOpacity = line.ReadNextFloat();
    } else if (keyword == "lens") {
        atmosphere.vignette = line.ReadNextFloat();
    } else if (keyword == "seam") {
        theme.tileSeamDarkness = line.ReadNextFloat();
    } else if (keyword == "tile") {
        RoomTheme::TileTheme& tile = theme.tiles[int(line.ReadNextNumber())];
        tile.colour = palette[line.Next()];
        tile.decorModel = line.IsAtEnd() ? "" : line.Next();
    } else if (keyword == "scatter") {
        const float spawnChance = line.ReadNextFloat();
        theme.scattered.push_back({spawnChance, line.Next()});
    } else if (keyword == "fringe") {
        const float spawnChance = line.ReadNextFloat();
        theme.edgeModels.push_back({spawnChance, line.Next()});
    } else if (keyword == "tone" || keyword == "way") {
        RoomTheme::FloorTint& tone =
            keyword == "way" ? theme.path : theme.floorTints.emplace_back();
        tone.colour = palette[line.Next()];
        tone.tintStrength = line.ReadNextFloat();
        if (!line.IsAtEnd()) tone.size = line.ReadNextFloat();
    } else if (keyword == "hollow") {
        theme.ambientOcclusion = line.ReadNextFloat();
    } else if (keyword == "bare") {
        theme.scattered.clear();
        theme.edgeModels.clear();
        theme.floorTints.clear();
    } else if (keyword == "air") {
        theme.ambientEffect = line.Next();
    } else if (keyword == "answer") {
        theme.finalBossEffect = line.Next();
    } else {
        throw ContentError("unknown keyword \"" + keyword + "\"");
    }
    if (!line.IsAtEnd()) throw ContentError("\"" + line.Next() + "\" is one value too many");
}

RoomThemes::RoomThemes(const std::filesystem::path& file, const Palette& palette) {
    RoomTheme* theme = nullptr;
    ForEachLine(file, [&](Tokenizer& line) {
        // "look NAME" starts a new theme; "look NAME like OTHER" starts it as a copy of OTHER.
        if (line.SkipIfNext("look")) {
            const std::string name = line.Next();
            const RoomTheme baseTheme = line.SkipIfNext("like") ? Get(line.Next()) : RoomTheme();
            theme = &(themes[name] = baseTheme);
            return;
        }
        if (!theme) throw ContentError("this line must follow a line that starts with \"look\"");
        ReadThemeLine(line, palette, *theme);
    });
}

const RoomTheme& RoomThemes::Get(const std::string& name) const {
    const auto found = themes.find(name);
    if (found == themes.end()) throw ContentError("there is no look named " + name);
    return found->second;
}

const RoomTheme& RoomThemes::Get(const RoomDefinition& site) const {
    if (site.map == 1 && site.id == 39) return Get("prologue");
    if (site.map == 2 && site.id == 42) return Get("snowball");
    return Get(site.ShouldUnderGround() ? "underground" : std::to_string(site.map));
}
