#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "game/battle/rooms/PassGrid.h"

// The layouts of all rooms, by map and room number. A "pass" is one room of a run.
class PassGrids {
public:
    explicit PassGrids(const std::filesystem::path& file);  // throws ContentError

    // Returns a copy of a room's grid, which the caller may change. If the map does not have room
    // `number`, returns the grid of the map's default room; if the map does not exist, returns
    // nothing.
    std::optional<PassGrid> SetArea(int map, int number) const;

    const std::map<int, std::map<int, PassGrid>>& Maps() const { return gridsByMap; }

private:
    std::map<int, std::map<int, PassGrid>> gridsByMap;
};
