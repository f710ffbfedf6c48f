#include "game/store/Products.h"

#include <algorithm>

static constexpr IapProduct products[] = {
    {1, "月尘", 600, "60MoonDust", 0},
    {2, "月尘", 3000, "360MoonDust", 0},
    {3, "月尘", 6800, "900MoonDust", 0},
    {4, "月尘", 12800, "1800MoonDust", 0},
    {5, "月尘", 32800, "5000MoonDust", 0},
    {6, "月尘", 64800, "10500MoonDust", 0},
    {idSeasonCard, "季卡", 6800, "SeasonPass", 1},
    {8, "新玩家特惠", 600, "6PackV2", PackNewPlayer},
    {9, "今日特惠", 1500, "15Pack", PackOldPlayer},
    {10, "进阶升级奖励", 9800, "LevelReward", PackLevelReward},
    {11, "赛季通行证", 6800, "SeasonalRankReward", PackSeasonRankReward},
    {12, "节日特惠", 3000, "30Pack", PackPromotionActivity},
    {13, "公会月卡", 9800, "GuildMonthlyCard", PackGuildMonthlyCard},
};

std::span<const IapProduct> IapList() { return products; }

template <class Matches>
static const IapProduct* FindProduct(Matches matches) {
    const auto found = std::ranges::find_if(products, matches);
    return found == std::end(products) ? nullptr : found;
}

const IapProduct* GetIapProductById(std::int32_t id) {
    return FindProduct([=](const IapProduct& product) { return product.id == id; });
}

const IapProduct* GetIapProductByProductId(std::string_view productId) {
    return FindProduct([=](const IapProduct& product) { return product.productId == productId; });
}

const IapProduct* GetMoonDustIapProductByIndex(std::int32_t index) {
    constexpr int moonDustPackCount = 6;
    return index >= 0 && index < moonDustPackCount ? &products[index] : nullptr;
}

const IapProduct* GetIapProductByPackId(std::int32_t packId) {
    return FindProduct([=](const IapProduct& product) {
        return product.packId == packId && product.id > idSeasonCard;
    });
}

enum MiniGameProductType : std::int32_t { MiniMoonDust = 1, MiniSeasonCard = 5, MiniPack = 7 };

MiniGameProduct ToMiniGameProduct(const IapProduct& product) {
    if (product.packId == 0) return {MiniMoonDust, product.id - 1};
    if (product.id == idSeasonCard) return {MiniSeasonCard, 0};
    return {MiniPack, product.packId};
}

const IapProduct* FindMiniGameProduct(const MiniGameProduct& miniProduct) {
    switch (miniProduct.type) {
        case MiniMoonDust:
            return GetMoonDustIapProductByIndex(miniProduct.index);
        case MiniSeasonCard:
            return GetIapProductById(idSeasonCard);
        case MiniPack:
            return GetIapProductByPackId(miniProduct.index);
        default:
            return nullptr;
    }
}
