#pragma once
#include <cstdint>
#include <vector>

// Codes for the contents of a room's cell. All other codes below 100 mean something else on each
// map; content/grids lists them.
struct Cell {
    enum : std::int32_t {
        Void = 0,
        Floor = 1,
        StartP1 = 2,
        StartP2 = 3,
        Door = 4,
        // Replaced by random enemies of the map when the battle is created.
        RandomMeleeEnemy = 5,
        RandomRangedEnemy = 6,
        Obstacle = 7,
    };
    static bool IsEnemy(int code) { return code >= 100 && code < 500; }
    static bool IsNpc(int code) { return code >= 500; }
};

// The cells of one room. Cell (x, y) is a square of 3 x 3 units with its centre at (3x, 0, -3y).
// Row 0 is at the far end, where most rooms have their door.
struct PassGrid {
    std::vector<std::vector<std::int32_t>> rows;  // cell codes; all rows have the same length

    int GetColumnCount() const { return static_cast<int>(rows[0].size()); }
    int GetRowCount() const { return static_cast<int>(rows.size()); }
    int GetCellCode(int x, int y) const {  // returns Cell::Void outside the grid
        return x >= 0 && y >= 0 && x < GetColumnCount() && y < GetRowCount() ? rows[y][x]
                                                                             : Cell::Void;
    }
};
