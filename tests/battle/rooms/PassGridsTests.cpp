#include <doctest/doctest.h>

#include <limits>

#include "engine/core/Archive.h"
#include "engine/core/ResourceFolder.h"
#include "game/battle/rooms/PassGrids.h"
#include "tests/TestFolder.h"

TEST_CASE("an unknown room number is replaced with an existing room") {
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    constexpr int maxInt = std::numeric_limits<int>::max(),
                  minInt = std::numeric_limits<int>::min();
    struct {
        int map, gridCount, fallbackGridNumber;
    } gridsByMap[] = {{1, 46, 1}, {2, 42, 18}, {3, 40, 26}, {4, 43, 1}, {5, 33, 1}, {6, 1, 1}};
    for (auto [map, gridCount, fallbackGridNumber] : gridsByMap) {
        CHECK(grids.Maps().at(map).size() == std::size_t(gridCount));
        CHECK(grids.SetArea(map, gridCount)->rows == grids.Maps().at(map).at(gridCount).rows);
        for (int number : {0, -1, gridCount + 1, maxInt, minInt})
            CHECK(grids.SetArea(map, number)->rows ==
                  grids.Maps().at(map).at(fallbackGridNumber).rows);
    }
    CHECK(!grids.SetArea(0, 1));
    CHECK(!grids.SetArea(7, 1));
}

TEST_CASE("errors in the file of room layouts are reported with their line number") {
    const TestFolder folder;
    struct {
        const char *gridText, *expectedError;
    } faults[] = {
        {"1 1\n0 2 0 0\n0 1 0\n", "faulty-grids.txt:3: this row must be as long as the rows above"},
        {"# one\n1 1\n0 2 x\n",
         "faulty-grids.txt:3: expected a whole number at character 5 of this line"},
        {"1 1\n0 1 0\n1 2\n0 2 0\n",
         "faulty-grids.txt:3: the room above needs exactly one cell with code 2 (start of player "
         "1)"},
        {"1 1\n2 1 1\n1 1\n", "faulty-grids.txt:3: this room is defined twice"},
        {"1 2 3\n",
         "faulty-grids.txt:1: a room must start with a line of two numbers: the map and the room"},
    };
    for (const auto& [gridText, expectedError] : faults)
        CHECK_THROWS_WITH_AS(PassGrids(folder.Write("faulty-grids.txt", gridText)), expectedError,
                             ContentError);
}
