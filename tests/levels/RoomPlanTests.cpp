#include <doctest/doctest.h>

#include "engine/nav/NavMesh.h"
#include "game/levels/PassGrids.h"
#include "game/levels/RoomPieces.h"
#include "game/levels/RoomPlan.h"

static void AddGround(NavMesh& mesh, const RoomPiece& piece, const glm::mat4& world) {
    for (const Ground& ground : piece.grounds) {
        std::vector<glm::vec3> corners;
        std::vector<std::uint32_t> faces;
        for (glm::vec2 corner : ground.corners) corners.push_back({corner.x, 0, corner.y});
        for (std::uint32_t k = 2; k < corners.size(); ++k) faces.insert(faces.end(), {0, k - 1, k});
        mesh.Add(ground.isBlocked ? NavArea::Blocked : NavArea::Walkable, corners, faces, world);
    }
}

// Where players start, and enemies on foot.
static std::vector<glm::vec3> BodiesIn(const PassGrid& grid) {
    std::vector<glm::vec3> bodies;
    for (int y = 0; y < grid.Height(); ++y)
        for (int x = 0; x < grid.Width(); ++x) {
            const int code = grid.At(x, y);
            const glm::vec3 place(3 * x, 0, -3 * y);
            if (code == Cell::StartP1 || code == Cell::StartP2) {
                bodies.push_back(place - glm::vec3(0.75f, 0, 0));
                bodies.push_back(place + glm::vec3(0.75f, 0, 0));
            }
            const bool isDrawn = code == Cell::Melee || code == Cell::Ranged;
            if (isDrawn || (Cell::IsEnemy(code) && !IsFloating(code))) bodies.push_back(place);
        }
    return bodies;
}

TEST_CASE("in every room, whatever looks are drawn, all can reach the door") {
    const PassGrids grids(SOURCES "/content/grids/PassGrids.txt");
    const RoomPieces pieces(SOURCES "/content/rooms/pieces.txt");
    std::string faults;
    for (const auto& [map, passes] : grids.Maps())
        for (const auto& [id, grid] : passes) {
            const RoomSite site{map, id, TerrainType::NORMAL, 49 * id, grid};
            const auto fail = [&, map = map, id = id](const std::string& fault) {
                faults += std::to_string(map) + "/" + std::to_string(id) + ": " + fault + "\n";
            };
            NavMesh mesh({{-1.5f, -10, 1.5f - 3 * float(grid.Height())},
                          {3 * float(grid.Width()) - 1.5f, 20, 1.5f}});
            std::vector<glm::vec3> doors;
            for (const StandingPiece& standing : PlanRoom(site)) {
                const RoomPiece* piece = pieces.Find(standing.name);
                const bool isWall = standing.name.starts_with("Level");
                if (!piece) fail("no piece " + standing.name);
                if (!piece || piece->isClientOnly || (isWall && map > 2)) continue;
                AddGround(mesh, *piece, standing.ToWorld());
                if (piece->door) doors.push_back(standing.ToWorld() * glm::vec4(*piece->door, 1));
            }
            const std::vector<glm::vec3> bodies = BodiesIn(grid);
            const bool hasNoDoor = map == 6 || (map == 1 && id == 39) || (map == 2 && id == 42);
            if (doors.size() != (hasNoDoor ? 0 : 1)) fail("not one door");
            const glm::vec3 door = doors.empty() ? bodies[0] : doors[0];
            const glm::vec3 goal = door - glm::vec3(0, 0, 0.5f);
            for (glm::vec3 body : bodies) {
                const auto ground = mesh.Nearest(body);
                if (!ground || distance(*ground, body) > 0.3f) fail("somebody stands on no ground");
                const auto way = mesh.Path(body, goal);
                if (way.empty() || distance(way.back(), goal) > 0.6f) fail("no way to the door");
            }
        }
    CHECK(faults == "");
}

TEST_CASE("walls stand between floor and void, shaped by what is beside them") {
    const PassGrid grid{{{0, 0, 0}, {0, 1, 1}, {0, 1, 0}}};
    std::string walls;
    for (const StandingPiece& piece : PlanRoom({.map = 3, .id = 1, .grid = grid})) {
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
