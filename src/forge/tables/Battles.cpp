// Creates the tables of treasures and of the rooms on each map.
#include <algorithm>

#include "forge/tables/TableWriter.h"
#include "game/battle/rooms/PassGrids.h"

static void AddTreasureTable(const std::filesystem::path& folder, TableWriters& tables) {
    TableWriter& table = tables.emplace_back(
        "Treasure", "ID Title Content Description Tag1 Tag2 Icon Category PvpMode Offer");
    std::string family, offer, tier;
    int first = 0, id = 0, pvp = 0;
    for (const TableSourceLine& line : ReadTableSource(folder / "Treasure.txt")) {
        if (line[0].starts_with("family ")) {
            family = line.SplitCell(0, 3)[1];
            id = first = line.ToInteger(1, line[1]);
            offer = line[2];
            pvp = line[3] == "yes";
            tier = line[4];
            continue;
        }
        // "up" means that the treasures of this family have the tiers 1, 2, 3 and so on. They share
        // one picture. In all other families, such as gifts of NPCs, each treasure has its own
        // picture.
        const bool hasTiers = tier == "up";
        table.AddRow(line,
                     {id, line[0], line[2], line[3], family,
                      hasTiers ? std::to_string(id - first + 1) : tier,
                      "treasure" + std::to_string(hasTiers ? first : id), line[1], pvp, offer});
        ++id;
    }
}

static int CountEnemies(const PassGrid& grid) {
    int count = 0;
    for (const auto& row : grid.rows)
        count += static_cast<int>(std::ranges::count_if(row, [](int code) {
            return code == Cell::RandomMeleeEnemy || code == Cell::RandomRangedEnemy ||
                   Cell::IsEnemy(code);
        }));
    return count;
}

static void AddTerrainTable(const std::filesystem::path& folder, const PassGrids& grids,
                            TableWriters& tables) {
    for (const TableSourceLine& line : ReadTableSource(folder / "Terrain.txt")) {
        const int map = line.ToInteger(0, line[0]);
        if (!grids.Maps().contains(map))
            line.ThrowCellError(0, "the game has no map with this number");
        std::map<int, std::string> roomTypes;
        for (std::size_t cell = 1; cell < line.cells.size(); ++cell) {
            const std::vector<std::string> words = line.SplitCell(cell);
            for (std::size_t i = 1; i < words.size(); ++i)
                roomTypes[line.ToInteger(cell, words[i])] = words[0];
        }
        TableWriter& table = tables.emplace_back("Terrain" + line[0], "ID Enemy Type");
        for (const auto& [room, grid] : grids.Maps().at(map))
            table.AddRow(line, {room, CountEnemies(grid),
                                roomTypes.contains(room) ? roomTypes[room] : "NORMAL"});
    }
}

void AddBattleTables(const std::filesystem::path& folder, const PassGrids& grids,
                     TableWriters& tables) {
    AddTreasureTable(folder, tables);
    AddTerrainTable(folder, grids, tables);
}
