#include "engine/core/ResourceFolder.h"
#include "game/battle/rooms/PassGrids.h"
#include "inspect/Run.h"

std::string InspectRoomGrids(const std::vector<std::string>&) {
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    std::string text;
    for (const auto& [map, mapGrids] : grids.Maps())
        for (const auto& [number, grid] : mapGrids) {
            text += std::to_string(map) + " " + std::to_string(number) + "\n";
            for (const auto& row : grid.rows)
                for (std::size_t x = 0; x < row.size(); ++x)
                    text += std::to_string(row[x]) + (x + 1 < row.size() ? " " : "\n");
        }
    return text;
}
