#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "game/battle/rooms/PassGrid.h"

// The rooms as they were drawn, by map and number.
class PassGrids {
public:
    explicit PassGrids(const std::filesystem::path& file);  // throws ContentError

    // Room `number` of a map, for the caller to fill. A number that the map does not have gives one
    // fixed room of it; a map that does not exist, nothing.
    std::optional<PassGrid> SetArea(int map, int number) const;

    const std::map<int, std::map<int, PassGrid>>& Maps() const { return maps; }

private:
    std::map<int, std::map<int, PassGrid>> maps;
};
