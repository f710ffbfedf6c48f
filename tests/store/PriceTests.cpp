#include <doctest/doctest.h>

#include "game/store/Prices.h"

TEST_CASE("what the store asks, whatever the index") {
    const struct {
        TypeStore type;
        int index, price;
    } cases[] = {
        {TypeStore::PROMOBEFORE, 2, 800}, {TypeStore::PROMO, 1, 100},
        {TypeStore::PROMO, 9, 200},       {TypeStore::STARDREAM, 0, 0},
        {TypeStore::STARDREAM, 5, 100},   {TypeStore::STARDREAM, 6, 0},
        {TypeStore::STARDREAM, -1, 0},    {TypeStore::MOONDREAM, 0, 55},
        {TypeStore::MOONDREAM, 3, 500},   {TypeStore::MOON, 4, 328},
        {TypeStore::MOON, 9, 648},        {TypeStore::MOON, -1, 648},
        {TypeStore::STAR, 2, 2700},       {TypeStore::GEMCASE, 2, 800},
        {TypeStore::GEMCASE, 7, 100},
    };
    for (const auto& [type, index, price] : cases) CHECK(StoreCost(index, type) == price);
    CHECK(MoonDustToCNY(1360) == 68);
    CHECK(MoonDustToCNY(680) == 68);
    CHECK(MoonDustToCNY(7) == 6);
}
