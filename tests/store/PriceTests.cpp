#include <doctest/doctest.h>

#include "game/store/Chests.h"
#include "game/store/Prices.h"
#include "game/store/SevenDays.h"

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

TEST_CASE("tickets pay for moon chests") {
    const struct {
        bool isOneTime;
        int held;
        MoonChestPrice price;
    } cases[] = {
        {true, 0, {55, 0}},   {true, 3, {0, 1}},    {false, 0, {500, 0}},
        {false, 3, {350, 3}}, {false, 10, {0, 10}}, {false, 12, {0, 10}},
    };
    for (const auto& [isOneTime, held, price] : cases)
        CHECK(GetMoonChestPrice(isOneTime, held) == price);
    CHECK(ChestsForWins(7, true) == 2);
    CHECK(ChestsForWins(7, false) == 1);
    CHECK(ChestsForWins(2, true) == 0);
}

TEST_CASE("epic pieces come with the player's level") {
    const struct {
        int level, percent;
    } cases[] = {{1, 0}, {4, 0}, {5, 1}, {14, 2}, {19, 3}, {20, 4}, {29, 4}, {30, 5}};
    for (const auto& [level, percent] : cases) CHECK(EpicPercent(level) == percent);
}

TEST_CASE("the first days' epic pieces get likelier by level") {
    const std::pair<int, const char*> chances[] = {{4, "（当前为 0%）"},
                                                   {5, "（当前为 1%）"},
                                                   {19, "（当前为 3%）"},
                                                   {29, "（当前为 4%）"},
                                                   {30, "（当前为 5%）"}};
    for (const auto& [level, text] : chances)
        CHECK(SevenDaysRules(level).find(text) != std::string::npos);
}
