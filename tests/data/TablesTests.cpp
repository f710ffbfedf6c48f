#include <doctest/doctest.h>

#include "engine/core/Archive.h"
#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "game/data/EquipmentRows.h"
#include "game/data/LevelRows.h"
#include "game/data/Tables.h"
#include "game/data/TreasureRows.h"
#include "tests/TestFolder.h"

namespace fs = std::filesystem;

TEST_CASE(
    "rows of the game's tables are found by ID or by several columns, and a treasure's tiers are "
    "listed in order") {
    const Tables tables(ResourceFolder());
    CHECK(tables.GetLook(17, 10, ItemType::WEAPON)->title == "弦月");
    CHECK(tables.GetLook(17, 6, ItemType::WEAPON) == nullptr);
    CHECK(tables.GetLook(17, ItemType::WEAPON)->level == 7);
    CHECK_THROWS_WITH(tables.GetLook(1, ItemType(8)), "Unknown type: 8");
    CHECK_THROWS_WITH(tables.GetMonster(9), "Monster-Main.csv has no row 9");

    const auto [place, row] = tables.GetMedalByLevel(2);
    CHECK(place == 2);
    CHECK(row->content == "2+苍白冰川");
    CHECK(tables.GetMedalByLevel(31) == std::pair<int, const MedalData*>());

    for (const auto& family : tables.GetCanEnhanceTreasures())
        for (std::size_t tier = 0; tier < family.size(); ++tier) {
            CHECK(family[tier].tag1 == family[0].tag1);
            CHECK(family[tier].tag2 == int(tier) + 1);
        }
}

TEST_CASE("if a table is broken, the error message contains its name") {
    const TestFolder resourceFolder;
    fs::copy(ResourceFolder() / "CSV", resourceFolder.path / "CSV");
    const struct {
        const char *tableText, *expectedError;
    } cases[] = {
        {"ID,Type,Count\n1,NORMAL,1\n2,NORMAL,x",
         "Buff-Main.csv:3, column count: \"x\" does not fit"},
        {"ID,Type,Count\n1,NORMAL,1\n1,NORMAL,1\n3,NORMAL,1\n4,NORMAL,1\n5,NORMAL,1\n6,NORMAL,1\n"
         "7,NORMAL,1\n8,NORMAL,1",
         "Buff-Main.csv: more than one row has the ID or level 1"},
        {"ID,Type,Count\n1,NORMAL,1\n2,NORMAL", "Buff-Main.csv:3, column count: no cell"},
        {"ID,Type,Count", "Buff-Main.csv: has 0 of 8 rows"},
        {"ID,Type,Count\n1,NORMAL,1\n2,NORMAL,1", "Buff-Main.csv: has 2 of 8 rows"},
    };
    for (const auto& [tableText, expectedError] : cases) {
        resourceFolder.Write("CSV/Buff-Main.csv", tableText);
        CHECK_THROWS_WITH(Tables(resourceFolder.path, true), expectedError);
    }
    fs::copy(ResourceFolder() / "CSV/Buff-Main.csv", resourceFolder.path / "CSV",
             fs::copy_options::overwrite_existing);
    const std::string wordTable = GetFileContent(resourceFolder.path / "CSV/Sensi-Main.csv");
    resourceFolder.Write("CSV/Sensi-Main.csv",
                         wordTable.substr(0, wordTable.rfind('\n', wordTable.size() / 2)));
    CHECK_THROWS_WITH(Tables(resourceFolder.path, true), doctest::Contains("Sensi-Main.csv: has "));
    fs::remove(resourceFolder.path / "CSV/Buff-Main.csv");
    CHECK_THROWS_AS(Tables(resourceFolder.path, true), ContentError);
}
