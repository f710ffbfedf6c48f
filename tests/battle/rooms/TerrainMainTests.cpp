#include <doctest/doctest.h>

#include <algorithm>
#include <set>

#include "engine/core/ResourceFolder.h"
#include "game/battle/enemies/EnemyAttribute.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/TerrainMain.h"
#include "game/data/RoomRows.h"
#include "game/data/Tables.h"

namespace {

struct RoomContent {
    const Tables tables{ResourceFolder()};
    const PassGrids grids{ResourceFolder() / "PassGrids.txt"};

    TerrainType GetTerrainType(int map, int id) const {
        return std::ranges::find(tables.GetTerrain(map), id, &TerrainData::id)->type;
    }
};

const RoomContent& GetContent() {
    static const RoomContent content;
    return content;
}

}  // namespace

TEST_CASE("every run has ten rooms, and only enemies that belong to the run's map appear in them") {
    for (int map = 1; map <= 5; ++map) {
        std::set<int> nativeEnemies;
        for (const MonsterData* monster : GetContent().tables.GetMonstersByMap(map))
            nativeEnemies.insert(monster->id);
        for (int seed = 0; seed < 1000; ++seed) {
            CAPTURE(map);
            CAPTURE(seed);
            const RoomsOfRun run =
                TerrainMain(GetContent().grids, GetContent().tables, map, seed * 7919)
                    .GetTerrain(false);
            REQUIRE(run.ids.size() == 10);
            auto getRoomType = [&](int index) {
                return GetContent().GetTerrainType(map, run.ids[index]);
            };
            REQUIRE(getRoomType(4) == TerrainType::CHEST);
            REQUIRE(getRoomType(8) == TerrainType::MERCHANT);
            REQUIRE(getRoomType(9) == TerrainType::BOSS);
            int foreignEnemies = 0;
            for (const PassGrid& grid : run.grids)
                for (const auto& row : grid.rows)
                    foreignEnemies += std::ranges::count_if(row, [&](std::int32_t code) {
                        return code == Cell::RandomMeleeEnemy || code == Cell::RandomRangedEnemy ||
                               (Cell::IsEnemy(code) && !nativeEnemies.contains(code));
                    });
            REQUIRE(foreignEnemies == 0);
        }
    }
}

// The expected rooms were computed by an independent program, from the same tables and room files
// that the game uses.
TEST_CASE("the seed determines the rooms of a run") {
    TerrainMain terrain(GetContent().grids, GetContent().tables, 3, 12345);
    const RoomsOfRun run = terrain.GetTerrain(false);
    CHECK(run.ids == std::vector<std::int32_t>{33, 37, 14, 1, 17, 2, 21, 15, 19, 31});
    const RoomsOfRun sameRun =
        TerrainMain(GetContent().grids, GetContent().tables, 3, 12345).GetTerrain(false);
    for (std::size_t i = 0; i < run.grids.size(); ++i)
        CHECK(sameRun.grids[i].rows == run.grids[i].rows);
}

TEST_CASE(
    "a run can end with a boss that copies a player, and a single-player story has its own fixed "
    "rooms") {
    const RoomsOfRun withBoss =
        TerrainMain(GetContent().grids, GetContent().tables, 2, 5).GetTerrain(true);
    CHECK(GetContent().GetTerrainType(2, withBoss.ids.back()) == TerrainType::PLAYERBOSS);

    const StoryData first = GetContent().tables.GetStory(1);
    const RoomsOfRun story =
        TerrainMain(GetContent().grids, GetContent().tables, first.level, 5).GetTerrainStory(first);
    CHECK(story.ids == std::vector<std::int32_t>{39, 40, 41, 42, 43, 44});
    CHECK(story.grids.size() == 6);
    CHECK_THROWS(
        TerrainMain(GetContent().grids, GetContent().tables, 1, 5).GetTerrainStory({9, 1, "3+x"}));
    CHECK_THROWS(TerrainMain(GetContent().grids, GetContent().tables, 7, 5));
}
