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

TEST_CASE("the outer two of the four kings hover beyond the hall's corners") {
    const PassGrid grid{{{0, 136, 0}, {135, 0, 138}}};
    std::vector<glm::vec3> grounds;
    for (const StandingPiece& piece : PlanRoom({Tables(SHARE), 2, 1, grid}))
        if (piece.name == "PlaneDotNav") grounds.push_back(piece.place);
    CHECK(grounds ==
          std::vector<glm::vec3>{{3, -1.5f, 0}, {-1.5f, -1.5f, -3.6f}, {25.5f, -1.5f, -3.6f}});
}
