// Creates the tables of treasures and of the rooms on each map.
#include <algorithm>

#include "forge/tables/TableWriter.h"
#include "game/battle/rooms/PassGrids.h"

static void AddTreasures(const std::filesystem::path& folder, Sheets& sheets) {
    TableWriter& sheet = sheets.emplace_back(
        "Treasure", "ID Title Content Description Tag1 Tag2 Icon Category PvpMode Offer");
    std::string family, offer, tier;
    int first = 0, id = 0, pvp = 0;
    for (const SourceLine& line : ReadSource(folder / "Treasure.txt")) {
        if (line[0].starts_with("family ")) {
            family = line.Words(0, 3)[1];
            id = first = line.ToWhole(1, line[1]);
            offer = line[2];
            pvp = line[3] == "yes";
            tier = line[4];
            continue;
        }
        // If a family has tiers, all its treasures share one picture. Other treasures, such as
        // gifts of NPCs, have their own.
        const bool up = tier == "up";
        sheet.Add(line, {id, line[0], line[2], line[3], family,
                         up ? std::to_string(id - first + 1) : tier,
                         "treasure" + std::to_string(up ? first : id), line[1], pvp, offer});
        ++id;
    }
}

static int Enemies(const PassGrid& grid) {
    int count = 0;
    for (const auto& row : grid.rows)
        count += static_cast<int>(std::ranges::count_if(row, [](int code) {
            return code == Cell::Melee || code == Cell::Ranged || Cell::IsEnemy(code);
        }));
    return count;
}

static void AddTerrain(const std::filesystem::path& folder, const PassGrids& grids,
                       Sheets& sheets) {
    for (const SourceLine& line : ReadSource(folder / "Terrain.txt")) {
        const int map = line.ToWhole(0, line[0]);
        if (!grids.Maps().contains(map)) line.Fail(0, "there is no such map");
        std::map<int, std::string> named;
        for (std::size_t cell = 1; cell < line.cells.size(); ++cell) {
            const std::vector<std::string> words = line.Words(cell);
            for (std::size_t i = 1; i < words.size(); ++i)
                named[line.ToWhole(cell, words[i])] = words[0];
        }
        TableWriter& sheet = sheets.emplace_back("Terrain" + line[0], "ID Enemy Type");
        for (const auto& [room, grid] : grids.Maps().at(map))
            sheet.Add(line, {room, Enemies(grid), named.contains(room) ? named[room] : "NORMAL"});
    }
}

void AddBattles(const std::filesystem::path& folder, const PassGrids& grids, Sheets& sheets) {
    AddTreasures(folder, sheets);
    AddTerrain(folder, grids, sheets);
}
