#include "server/Offers.h"

#include "game/store/Prices.h"
#include "server/Draws.h"

std::vector<StructPromo> OffersOfDay(std::int32_t player, std::int64_t day,
                                     const ChestPieces& pieces) {
    constexpr int qualities[] = {3, 3, 4}, secondsADay = 86400;
    const auto number = static_cast<std::int32_t>(day / secondsADay);
    Chance chance(static_cast<std::uint32_t>(player) * 65537 + number);
    std::vector<StructPromo> offers;
    while (offers.size() < std::size(qualities)) {
        const auto index = static_cast<std::int32_t>(offers.size());
        const ChestPieces::Piece& piece = pieces.Pick(qualities[index], chance);
        const bool isTwice = std::ranges::any_of(offers, [&](const StructPromo& offer) {
            return offer.itemId == piece.id && offer.type == piece.type;
        });
        // Legendary weapons are never on offer.
        if (isTwice || (qualities[index] == 4 && piece.type == ItemType::WEAPON)) continue;
        offers.push_back({.itemId = piece.id,
                          .type = piece.type,
                          .price = StoreCost(index, TypeStore::PROMO),
                          .idReceipt = number * 10 + index});
    }
    return offers;
}

const PromotionActivity& CurrentFestival() {
    constexpr int id = 1;
    static const PromotionActivity festival{.id = id,
                                            .title = "初见日",
                                            .promotions = {
                                                {.id = 1,
                                                 .activityId = id,
                                                 .type = PromotionType::PromotionTypeAchievement,
                                                 .title = "第一封信",
                                                 .desc = "限定成就",
                                                 .icon = "achievement90",
                                                 .button = "领取",
                                                 .tagText = "限定",
                                                 .achievement = 90},
                                                {.id = 2,
                                                 .activityId = id,
                                                 .type = PromotionType::PromotionFreeMoonChest,
                                                 .title = "月尘宝箱 × 3",
                                                 .desc = "送给每一位做梦的人",
                                                 .icon = "moonChest55SevenDays",
                                                 .button = "领取"},
                                                {.id = 3,
                                                 .activityId = id,
                                                 .type = PromotionType::PromotionPayMoonChest,
                                                 .title = "月尘宝箱 × 10",
                                                 .desc = "每个必出史诗或传说",
                                                 .icon = "moonChest800SevenDays",
                                                 .button = "￥30",
                                                 .tagText = "183%\n超值"},
                                                {.id = 4,
                                                 .activityId = id,
                                                 .type = PromotionType::PromotionFirstChargeDouble,
                                                 .title = "首充双倍",
                                                 .desc = "每一档月尘都有一次",
                                                 .icon = "Moon5Double",
                                                 .button = "查看"},
                                                {.id = 5,
                                                 .activityId = id,
                                                 .type = PromotionType::PromotionSpecifiedLookItem,
                                                 .title = "合眼兜帽",
                                                 .desc = "史诗装备",
                                                 .icon = "head7",
                                                 .button = "领取",
                                                 .itemId = 7,
                                                 .itemType = ItemType::HEAD},
                                            }};
    return festival;
}
