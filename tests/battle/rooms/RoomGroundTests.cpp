#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "game/battle/rooms/RoomGround.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/rooms/TerrainMain.h"
#include "game/data/NPCs.h"

namespace {

const PassGrids& Grids() {
    static const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    return grids;
}

const RoomPieces& Pieces() {
    static const RoomPieces pieces(ResourceFolder() / "RoomPieces.txt");
    return pieces;
}

}  // namespace

// The seed decides how a room looks, so several seeds are tested.
TEST_CASE("in every room, all spawn points, walking enemies, NPCs and the door are connected") {
    const Tables tables(ResourceFolder());
    for (const auto& [map, rooms] : Grids().Maps())
        for (const auto& [id, grid] : rooms)
            for (int seed : {0, 49, 99}) {
                CAPTURE(map);
                CAPTURE(id);
                CAPTURE(seed);
                const RoomDefinition site(tables, map, id, grid, seed);
                const std::vector<PlacedPiece> plan = PlanRoom(site);
                NavMesh mesh(GetRoomBounds(site));
                AddGround(mesh, site, plan, Pieces());
                for (const RoomActor& person : FindNPCs(site)) AddObstacle(mesh, person.position);
                const SpawnPoints starts = FindSpawnPoints(grid, SpawnLayout::Two);
                CHECK(mesh.Nearest(starts.positionP1));

                std::vector<glm::vec3> bodies{starts.positionP1, starts.positionP2};
                for (SpawnLayout players : {SpawnLayout::Alone, SpawnLayout::Snowballs})
                    bodies.push_back(FindSpawnPoints(grid, players).positionP1);
                for (const RoomActor& enemy : FindEnemies(grid))
                    if (!site.IsFloating(enemy.id)) bodies.push_back(enemy.position);
                for (int y = 0; y < grid.Height(); ++y)
                    for (int x = 0; x < grid.Width(); ++x)
                        if (grid.At(x, y) == Cell::Melee || grid.At(x, y) == Cell::Ranged)
                            bodies.emplace_back(3 * x, 0, -3 * y);

                const std::optional<glm::vec3> door = FindDoor(plan, Pieces());
                const bool hasNone = map == 6 || (map == 1 && id == 39) || (map == 2 && id == 42);
                CHECK(door.has_value() != hasNone);
                const glm::vec3 goal = door.value_or(bodies[0]) - glm::vec3(0, 0, 0.5f);
                for (glm::vec3 body : bodies) {
                    CAPTURE(body.x);
                    CAPTURE(body.z);
                    const std::optional<glm::vec3> ground = mesh.Nearest(body);
                    REQUIRE(ground);
                    CHECK(glm::distance(*ground, body) < 0.3f);
                    const std::vector<glm::vec3> way = mesh.FindPath(body, goal);
                    REQUIRE(!way.empty());
                    CHECK(glm::distance(way.back(), goal) < 0.6f);
                }
                for (const RoomActor& actor : FindNPCs(site)) {
                    CAPTURE(actor.id);
                    const std::vector<glm::vec3> way = mesh.FindPath(bodies[0], actor.position);
                    REQUIRE(!way.empty());
                    CHECK(glm::distance(way.back(), actor.position) <
                          2 + FindNPCData(actor.id)->bodyRadius);
                }
            }
}
