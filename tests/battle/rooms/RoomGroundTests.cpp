#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/nav/NavMesh.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/RoomGround.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/rooms/RoomPlan.h"
#include "game/battle/rooms/TerrainMain.h"
#include "game/data/NPCs.h"
#include "game/data/Tables.h"

namespace {

const PassGrids& GetPassGrids() {
    static const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    return grids;
}

const RoomPieces& GetRoomPieces() {
    static const RoomPieces roomPieces(ResourceFolder() / "RoomPieces.txt");
    return roomPieces;
}

}  // namespace

// The seed decides how a room looks, so several seeds are tested.
TEST_CASE(
    "in every room, players can walk to all spawn points, walking enemies, NPCs and the door") {
    const Tables tables(ResourceFolder());
    for (const auto& [map, rooms] : GetPassGrids().Maps())
        for (const auto& [id, grid] : rooms)
            for (int seed : {0, 49, 99}) {
                CAPTURE(map);
                CAPTURE(id);
                CAPTURE(seed);
                const RoomDefinition definition(tables, map, id, grid, seed);
                const std::vector<PlacedRoomPiece> placedPieces = PlanRoom(definition);
                NavMesh mesh(GetRoomBounds(definition));
                AddGround(mesh, definition, placedPieces, GetRoomPieces());
                for (const RoomActor& npc : FindNPCs(definition)) AddObstacle(mesh, npc.position);
                const SpawnPoints spawnPoints = FindPlayerStarts(grid, SpawnLayout::TwoPlayers);
                CHECK(mesh.FindNearestNavPoint(spawnPoints.positionP1));

                std::vector<glm::vec3> positions{spawnPoints.positionP1, spawnPoints.positionP2};
                for (SpawnLayout players : {SpawnLayout::OnePlayer, SpawnLayout::SnowballFight})
                    positions.push_back(FindPlayerStarts(grid, players).positionP1);
                for (const RoomActor& enemy : FindEnemies(grid))
                    if (!definition.IsFloatingCell(enemy.id)) positions.push_back(enemy.position);
                for (int y = 0; y < grid.GetRowCount(); ++y)
                    for (int x = 0; x < grid.GetColumnCount(); ++x)
                        if (grid.GetCellCode(x, y) == Cell::RandomMeleeEnemy ||
                            grid.GetCellCode(x, y) == Cell::RandomRangedEnemy)
                            positions.emplace_back(3 * x, 0, -3 * y);

                const std::optional<glm::vec3> door = FindDoor(placedPieces, GetRoomPieces());
                const bool hasNoDoor = map == 6 || (map == 1 && id == 39) || (map == 2 && id == 42);
                CHECK(door.has_value() != hasNoDoor);
                const glm::vec3 pathEnd = door.value_or(positions[0]) - glm::vec3(0, 0, 0.5f);
                for (glm::vec3 position : positions) {
                    CAPTURE(position.x);
                    CAPTURE(position.z);
                    const std::optional<glm::vec3> ground = mesh.FindNearestNavPoint(position);
                    REQUIRE(ground);
                    CHECK(glm::distance(*ground, position) < 0.3f);
                    const std::vector<glm::vec3> path = mesh.FindPath(position, pathEnd);
                    REQUIRE(!path.empty());
                    CHECK(glm::distance(path.back(), pathEnd) < 0.6f);
                }
                for (const RoomActor& npc : FindNPCs(definition)) {
                    CAPTURE(npc.id);
                    const std::vector<glm::vec3> path = mesh.FindPath(positions[0], npc.position);
                    REQUIRE(!path.empty());
                    CHECK(glm::distance(path.back(), npc.position) <
                          2 + FindNPCData(npc.id)->bodyRadius);
                }
            }
}
