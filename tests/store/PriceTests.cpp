#include <doctest/doctest.h>

#include "game/data/Progress.h"
#include "game/store/ChestRules.h"
#include "game/store/Prices.h"
#include "game/store/Recharge.h"
#include "game/store/SevenDays.h"

TEST_CASE("the price of each product is right, and an invalid product number causes no crash") {
    const struct {
        TypeStore storeType;
        int chestIndex, expectedPrice;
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
    for (const auto& [storeType, chestIndex, expectedPrice] : cases)
        CHECK(StoreCost(chestIndex, storeType) == expectedPrice);
}

TEST_CASE("players who own chest tickets open moon chests with tickets instead of moon dust") {
    const struct {
        bool isOneTimeOffer;
        int heldTicketCount;
        MoonChestPrice expectedPrice;
    } cases[] = {
        {true, 0, {55, 0}},   {true, 3, {0, 1}},    {false, 0, {500, 0}},
        {false, 3, {350, 3}}, {false, 10, {0, 10}}, {false, 12, {0, 10}},
    };
    for (const auto& [isOneTimeOffer, held, expectedPrice] : cases)
        CHECK(GetMoonChestPrice(isOneTimeOffer, held) == expectedPrice);
    CHECK(CountOpenableWinChests(3 * winsPerChest - 1, true) == 2);
    CHECK(CountOpenableWinChests(3 * winsPerChest - 1, false) == 1);
    CHECK(CountOpenableWinChests(winsPerChest - 1, true) == 0);
}

TEST_CASE("the chance of epic items grows with the player's level") {
    const struct {
        int playerLevel, epicPercent;
    } cases[] = {{1, 0}, {4, 0}, {5, 1}, {14, 2}, {19, 3}, {20, 4}, {29, 4}, {30, 5}};
    for (const auto& [playerLevel, epicPercent] : cases)
        CHECK(GetEpicItemPercent(playerLevel) == epicPercent);
}

TEST_CASE("the store's rules for chests state the real chances of rare items") {
    CHECK(GetStarChestRulesText(12) ==
          "<sprite name=\"star\">星尘宝箱分别可开出\n2 / 4 / 6 / 8 / 10 / 12 个装备\n"
          "其中 <color=#6CC5EE>稀有</color> 概率 16%\n\n"
          "<color=#AC91FF>史诗</color> 概率随你的等级成长\n（当前为 2%）");
    CHECK(GetMoonChestRulesText() ==
          "开启 1 次\n<color=#FFA867>传说</color> 装备含保底概率 6.8%\n（基础概率 5%）\n"
          "必定包含 1 <color=#AC91FF>史诗</color> 及以上装备\n\n"
          "开启 10 次\n每个宝箱有 6.8% 概率开出 <color=#FFA867>传说</color> 装备\n"
          "必定包含 10 <color=#AC91FF>史诗</color> 及以上装备\n\n每天最多开启 5000 次");
    CHECK(GetGemCaseRulesText() ==
          "<sprite name=\"star\"> 100 宝石宝箱有\n"
          "25 ~ 40 <color=#AC91FF>史诗</color> 宝石碎片\n\n"
          "<sprite name=\"moon\"> 100 宝石宝箱有\n"
          "75 ~ 90 <color=#FFA867>传说</color> 宝石碎片\n\n"
          "<sprite name=\"moon\"> 800 宝石宝箱有\n"
          "750 ~ 900 <color=#FFA867>传说</color> 宝石碎片\n");
    // With a season card, each win counts twice. So players can get the reward 16 times a day
    // instead of 8 times.
    CHECK(GetWinChestRulesText(30, true).find("每天最多 16 次") != std::string::npos);
    CHECK(GetWinChestRulesText(30, false) ==
          "集齐胜场可获得奖励\n每天最多 8 次\n\n装备宝箱\n"
          "可开出 7 个装备，其中 <color=#6CC5EE>稀有</color> 概率 16%\n"
          "<color=#AC91FF>史诗</color> 概率随你的等级成长\n（当前为 5%）\n\n宝石宝箱\n"
          "95% 概率 2 ~ 5 <color=#AC91FF>史诗</color> 宝石碎片\n"
          "5% 概率 80 ~ 120 <color=#AC91FF>史诗</color> 宝石碎片");
}

TEST_CASE(
    "the store shows how many moon chests a player must open until the next guaranteed item") {
    const std::string blue = "<link=\"addWish\"><color=#6CC5EE>", end = "</color></link>";
    const struct {
        int legendCount, wishSuitId, wishCount;
        std::string expectedText;
    } cases[] = {
        {0, 0, 0, "30 次内必出传说（还剩 30 次）\n未添加心愿，" + blue + "去添加" + end},
        {29, 0, 70, "30 次内必出传说（本次必出）\n未添加心愿，" + blue + "去添加" + end},
        {10, 2, 85,
         "30 次内必出传说（还剩 5 次）\n90 次内必出心愿（还剩 5 次）" + blue + "查看" + end},
        {3, 2, 89,
         "30 次内必出传说（本次必出）\n90 次内必出心愿（本次必出）" + blue + "查看" + end},
    };
    for (const auto& [legendCount, wishSuitId, wishCount, promise] : cases)
        CHECK(GetMoonChestGuaranteeText(
                  {.legendCount = legendCount, .wishSuitId = wishSuitId, .wishCount = wishCount}) ==
              promise);
}

TEST_CASE("the list of rewards for money spent gets longer when the player spends more") {
    CHECK(GetPaymentTotalsOfVisibleRewards(0) == std::vector{20000, 50000, 90000, 140000, 200000});
    CHECK(GetPaymentTotalsOfVisibleRewards(100000).back() == 320000);
    CHECK(GetPaymentTotalsOfVisibleRewards(20'000'000).size() == 170);
    CHECK(GetNextRewardedPaymentTotal(0) == 20000);
    CHECK(GetNextRewardedPaymentTotal(140000) == 200000);
    CHECK(GetNextRewardedPaymentTotal(12345) == 20000);
    CHECK(GetNextRewardedPaymentTotal(10100000) == 0);
}
