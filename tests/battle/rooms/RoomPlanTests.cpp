#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/rooms/RoomPlan.h"

TEST_CASE("a room's floor is surrounded by walls, whose pieces fit together") {
    const PassGrid grid{{{0, 0, 0}, {0, 1, 1}, {0, 1, 0}}};
    std::string walls;
    for (const PlacedRoomPiece& piece : PlanRoom({Tables(ResourceFolder()), 3, 1, grid})) {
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

TEST_CASE(
    "in the room of the four kings, who are bosses, each king has ground to stand on, even outside "
    "the main floor") {
    const PassGrid hall = *PassGrids(ResourceFolder() / "PassGrids.txt").SetArea(2, 39);
    const RoomPieces roomPieces(ResourceFolder() / "RoomPieces.txt");
    std::vector<glm::vec3> groundCentres;
    for (const PlacedRoomPiece& piece : PlanRoom({Tables(ResourceFolder()), 2, 39, hall})) {
        if (!piece.name.starts_with("PlaneDotNav")) continue;
        const std::vector<glm::vec2>& corners =
            roomPieces.Find(piece.name)->groundPolygons.at(0).corners;
        const glm::vec2 centre = (corners[0] + corners[2]) / 2.0f;
        groundCentres.push_back(piece.position + glm::vec3(centre.x, 0, centre.y));
    }
    const glm::vec3 expectedCentres[] = {
        {6, -1.5f, 0}, {18, -1.5f, 0}, {-1.5f, -1.5f, -3.6f}, {25.5f, -1.5f, -3.6f}};
    REQUIRE(groundCentres.size() == 4);
    for (int king = 0; king < 4; ++king)
        CHECK(distance(groundCentres[king], expectedCentres[king]) < 1e-5f);
}
