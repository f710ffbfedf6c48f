#include <doctest/doctest.h>

#include "game/battle/rooms/RoomPlan.h"

TEST_CASE("walls stand between floor and void, shaped by what is beside them") {
    const PassGrid grid{{{0, 0, 0}, {0, 1, 1}, {0, 1, 0}}};
    std::string walls;
    for (const StandingPiece& piece : PlanRoom({Tables(SHARE), 3, 1, grid})) {
        if (!piece.name.starts_with("Level")) continue;
        walls += std::to_string(piece.x) + "," + std::to_string(piece.y) + ":" +
                 std::to_string(int(piece.yaw)) + " " + piece.name + "\n";
    }
    CHECK(walls ==
          "1,0:180 Level301side\n"
          "2,0:180 Level301side\n"
          "0,1:90 Level301side\n"
          "2,1:90 Level311side\n"
          "0,2:90 Level301side\n"
          "1,2:180 Level311side\n"
          "2,2:0 Level3_11sidev2\n"
          "2,2:270 Level3_11sidev2\n");
}
