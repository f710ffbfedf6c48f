#include <doctest/doctest.h>

#include <algorithm>

#include "engine/core/ResourceFolder.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/setup/NetRandom.h"
#include "game/data/Tables.h"

using Numbers = std::vector<std::int32_t>;

static const Tables& AllTables() {
    static const Tables tables(ResourceFolder());
    return tables;
}

// The expected numbers were computed by an independent program.
TEST_CASE("the server and both clients draw the same random numbers and offer the same treasures") {
    NetRandom server(123456789, {30, 1}, AllTables(), true);
    for (int expected : {71, 59, 67, 61, 100}) CHECK(server.GetValueWorld() == expected);
    for (int expected : {17, 48, 6}) CHECK(server.GetValuePlayer(SlotType::P1) == expected);
    CHECK(server.GetValuePlayer(SlotType::P2) == 81);

    CHECK(server.GetTreasurePool(SlotType::P1).treasures == Numbers{58, 82, 78, 98, 106, 110});
    CHECK(server.GetTreasurePool(SlotType::P2).treasures == Numbers{106, 66, 78, 94, 70, 90});
    // Treasure 94 only helps a companion, so a player without one is not offered it.
    const NetRandom randomOfSinglePlayer(123456789, {30, 1, false}, AllTables(), true);
    CHECK(randomOfSinglePlayer.GetTreasurePool(SlotType::P2).treasures ==
          Numbers{106, 66, 78, 70, 90});
    server.RemoveTreasure(SlotType::P1, 58, {});
    server.RemoveTreasure(SlotType::P1, 106, {});
    CHECK(server.GetTreasurePool(SlotType::P1).treasures == Numbers{107, 82, 110, 78, 98, 59});
    CHECK(server.GetTreasurePool(SlotType::P1).seed == 170029872);
    server.RemoveTreasure(SlotType::P2, 66, {});
    CHECK(server.GetValueTreasureID(SlotType::P2, 3) == Numbers{78, 70, 94});
}

TEST_CASE(
    "a battle uses its 100 random numbers in a cycle, and only the server advances to the next "
    "number") {
    NetRandom server(-5, {}, AllTables(), true), client(-5, {}, AllTables(), false);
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
    NetRandom random(1, {}, AllTables(), true);
    const Numbers first = random.GetTreasurePool(SlotType::P1).treasures;
    auto isOffered = [&](int id) {
        return std::ranges::count(random.GetTreasurePool(SlotType::P1).treasures, id) == 1;
    };
    // When the player takes a treasure, its next tier is offered. This has the next ID.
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
