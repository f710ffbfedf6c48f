#include <doctest/doctest.h>

#include <algorithm>
#include <set>

#include "engine/core/ResourceFolder.h"
#include "game/battle/enemies/EnemyAttribute.h"
#include "game/battle/rooms/TerrainMain.h"

namespace {

struct Content {
    const Tables tables{ResourceFolder()};
    const PassGrids grids{ResourceFolder() / "PassGrids.txt"};

    TerrainType TypeOf(int map, int id) const {
        return std::ranges::find(tables.GetTerrain(map), id, &TerrainData::id)->type;
    }
};

const Content& All() {
    static const Content content;
    return content;
}

}  // namespace

TEST_CASE("every run has ten rooms whose enemies belong to the map") {
    for (int map = 1; map <= 5; ++map) {
        std::set<int> atHome;
        for (const MonsterData* monster : All().tables.GetMonstersByMap(map))
            atHome.insert(monster->id);
        for (int seed = 0; seed < 1000; ++seed) {
            CAPTURE(map);
            CAPTURE(seed);
            const PassList run =
                TerrainMain(All().grids, All().tables, map, seed * 7919).GetTerrain(false);
            REQUIRE(run.ids.size() == 10);
            auto typeAt = [&](int place) { return All().TypeOf(map, run.ids[place]); };
            REQUIRE(typeAt(4) == TerrainType::CHEST);
            REQUIRE(typeAt(8) == TerrainType::MERCHANT);
            REQUIRE(typeAt(9) == TerrainType::BOSS);
            int strangers = 0;
            for (const PassGrid& grid : run.grids)
                for (const auto& row : grid.rows)
                    strangers += std::ranges::count_if(row, [&](std::int32_t code) {
                        return code == Cell::Melee || code == Cell::Ranged ||
                               (Cell::IsEnemy(code) && !atHome.contains(code));
                    });
            REQUIRE(strangers == 0);
        }
    }
}

// The expected rooms were computed from the same files by an independent program.
TEST_CASE("the seed determines the rooms of a run") {
    TerrainMain terrain(All().grids, All().tables, 3, 12345);
    const PassList run = terrain.GetTerrain(false);
    CHECK(run.ids == std::vector<std::int32_t>{33, 37, 14, 1, 17, 2, 21, 15, 19, 31});
    CHECK(run.grids[7].rows[9][0] == 123);
}

TEST_CASE("player bosses replace the map's boss, and stories define their own rooms") {
    const PassList withBoss = TerrainMain(All().grids, All().tables, 2, 5).GetTerrain(true);
    CHECK(All().TypeOf(2, withBoss.ids.back()) == TerrainType::PLAYERBOSS);

    const StoryData first = All().tables.GetStory(1);
    const PassList story =
        TerrainMain(All().grids, All().tables, first.level, 5).GetTerrainStory(first);
    CHECK(story.ids == std::vector<std::int32_t>{39, 40, 41, 42, 43, 44});
    CHECK(story.grids.size() == 6);
    CHECK_THROWS(TerrainMain(All().grids, All().tables, 1, 5).GetTerrainStory({9, 1, "3+x"}));
    CHECK_THROWS(TerrainMain(All().grids, All().tables, 7, 5));
}
