#pragma once
#include <cstdint>
#include <vector>

// What stands in a cell of a room. Codes that mean something else on each map have no name here;
// content/grids explains them.
struct Cell {
    enum : std::int32_t {
        Void = 0,
        Floor = 1,
        StartP1 = 2,
        StartP2 = 3,
        Door = 4,
        Melee = 5,   // some enemy of the map, drawn with the run
        Ranged = 6,  // likewise
        Obstacle = 7,
    };
    static bool IsEnemy(int code) { return code >= 100 && code < 500; }
    static bool IsNpc(int code) { return code >= 500; }
};

// One room. Cell (x, y) is a square of 3 x 3 units around the point (3x, 0, -3y): row 0 lies at the
// far end, with the door.
struct PassGrid {
    std::vector<std::vector<std::int32_t>> rows;  // equally long

    int Width() const { return static_cast<int>(rows[0].size()); }
    int Height() const { return static_cast<int>(rows.size()); }
    int At(int x, int y) const {  // void outside
        return x >= 0 && y >= 0 && x < Width() && y < Height() ? rows[y][x] : Cell::Void;
    }
};
