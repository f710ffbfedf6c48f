#include <doctest/doctest.h>

#include <algorithm>

#include "engine/core/ResourceFolder.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/setup/NetRandom.h"
#include "game/data/Tables.h"
#include "game/data/TreasureIds.h"
#include "tests/TestFolder.h"

using Numbers = std::vector<std::int32_t>;

// Ten families of treasures, each with four tiers. The treasure 93 is tier 3 of family 9.
static Tables MakeTables() {
    std::string treasures = "ID,Title,Content,Description,Tag1,Tag2,Icon,Category,PvpMode,Offer\n";
    for (int family = 1; family <= 10; ++family)
        for (int tier = 1; tier <= 4; ++tier)
            treasures += std::to_string(10 * family + tier) + ",,,," + std::to_string(family) +
                         "," + std::to_string(tier) + ",,NONE,0," +
                         (family == 5   ? "NEVER\n"
                          : family == 6 ? "WITHFRIEND\n"
                                        : "ALWAYS\n");
    const TestFolder folder;
    std::filesystem::copy(ResourceFolder() / "CSV", folder.path / "CSV");
    folder.Write("CSV/Rows-Main.csv", "Table,Rows\nTreasure,40\n");
    folder.Write("CSV/Treasure-Main.csv", treasures);
    folder.Write("CSV/Medal-Main.csv", "ID,Level,Medal,Type,Content\n1,10,0,TREASURE,71\n");
    return Tables(folder.path, true);
}

static const Tables& GetTables() {
    static const Tables tables = MakeTables();
    return tables;
}

// The expected random numbers were computed by an independent program.
TEST_CASE("the server and both clients draw the same random numbers and offer the same treasures") {
    NetRandom server(123456789, {30, 1}, GetTables(), true);
    for (int expected : {71, 59, 67, 61, 100}) CHECK(server.GetValueWorld() == expected);
    for (int expected : {17, 48, 6}) CHECK(server.GetValuePlayer(SlotType::P1) == expected);
    CHECK(server.GetValuePlayer(SlotType::P2) == 81);

    CHECK(server.GetTreasurePool(SlotType::P1).treasures == Numbers{61, 101, 91, 71, 21, 31});
    // This player has not unlocked family 7.
    CHECK(server.GetTreasurePool(SlotType::P2).treasures == Numbers{11, 21, 91, 61, 101, 41});
    // Family 6 only helps a companion, so a player without one is not offered it.
    const NetRandom randomOfSinglePlayer(123456789, {30, 1, false}, GetTables(), true);
    CHECK(randomOfSinglePlayer.GetTreasurePool(SlotType::P2).treasures ==
          Numbers{11, 21, 91, 101, 41, 31});
    server.RemoveTreasure(SlotType::P1, 61, {});
    server.RemoveTreasure(SlotType::P1, 21, {});
    CHECK(server.GetTreasurePool(SlotType::P1).treasures == Numbers{22, 101, 31, 91, 71, 62});
    CHECK(server.GetTreasurePool(SlotType::P1).seed == 170029872);
    server.RemoveTreasure(SlotType::P2, 21, {});
    CHECK(server.GetValueTreasureID(SlotType::P2, 3) == Numbers{91, 101, 61});
}

TEST_CASE(
    "a battle uses its 100 random numbers in a cycle, and only the server advances to the next "
    "number") {
    NetRandom server(-5, {}, GetTables(), true), client(-5, {}, GetTables(), false);
    const int first = server.GetValueWorld();
    CHECK(client.GetValueWorld() == first);
    CHECK(client.GetValueWorld() == first);
    Numbers drawnNumbers{first};
    for (int i = 1; i < 100; ++i) drawnNumbers.push_back(server.GetValueWorld());
    CHECK(server.nextWorldRandomIndex.Get() == 0);
    CHECK(server.GetValueWorld() == first);
    std::ranges::sort(drawnNumbers);
    for (int i = 0; i < 100; ++i) CHECK(drawnNumbers[i] == i + 1);
}

TEST_CASE("after a player has chosen a treasure, the next, stronger tier of it can be offered") {
    NetRandom random(1, {}, GetTables(), true);
    const Numbers first = random.GetTreasurePool(SlotType::P1).treasures;
    auto isOffered = [&](int id) {
        return std::ranges::count(random.GetTreasurePool(SlotType::P1).treasures, id) == 1;
    };
    // The next tier of a treasure has the next ID.
    random.RemoveTreasure(SlotType::P1, first[0], {});
    CHECK(isOffered(first[0] + 1));
    random.RemoveTreasure(SlotType::P1, first[1], {first[1] + 1});
    CHECK(!isOffered(first[1] + 1));
    random.RemoveTreasure(SlotType::P1, first[0] + 1, {});
    random.RemoveTreasure(SlotType::P1, first[0] + 2, {});
    random.RemoveTreasure(SlotType::P1, first[0] + 3, {});
    CHECK(random.GetTreasurePool(SlotType::P1).treasures.size() == 4);

    random.RestoreTreasurePool(SlotType::P1, {{first[2] + 1, first[3]}, 7});
    CHECK(random.GetValueMerchant(SlotType::P1) == Numbers{121, first[3], first[2] + 1});
}

TEST_CASE("players without a companion skip the tier that only works with one") {
    for (const bool hasTwoPlayers : {true, false}) {
        NetRandom random(1, {.hasTwoPlayers = hasTwoPlayers}, GetTables(), true);
        random.RestoreTreasurePool(SlotType::P1, {{TreasureId::MoonWolf}, 7});
        random.RemoveTreasure(SlotType::P1, TreasureId::MoonWolf, {});
        CHECK(random.GetTreasurePool(SlotType::P1).treasures ==
              Numbers{hasTwoPlayers ? TreasureId::SharedHowl : TreasureId::LateMoon});
    }
}
