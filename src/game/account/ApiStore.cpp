/*
 * Buys items and chests and claims gifts and rewards. Each method sends one request and returns
 * the reply, without changing the shared data, so the caller has to apply what was gained. Only
 * BuyStar adds a message for failures, and only BuyPromo reads the shared data.
 */
#include "game/account/Api.h"
#include "game/account/requests/StoreRequests.h"

Task<Outcome<StoreDex>> Api::Buy(int type, int index, bool allOpen) {
    return Ask<BuyRequest>(type, index, allOpen);
}

Task<Outcome<StoreDex>> Api::GachaMoonChest(bool isOneTime) {
    return Ask<GachaMoonChestRequest>(isOneTime);
}

Task<Outcome<StructUserRaw>> Api::BuyStar(int type) {
    // The user comes back raw; unlike in Info, it has not been through UserDataNormalize.
    return OrToast(Ask<BuyStarRequest>(type), "购买失败，网络连接坏了……");
}

Task<Outcome<>> Api::BuyPromo(int index) {
    // The index is a place in the current list of promotions and never reaches the server, which
    // gets the receipt id, item and type found there. An index outside the list throws before
    // anything is sent.
    const StructPromo& promo = data.promo.Get().at(index);
    return Ask<BuyPromoRequest>(promo.idReceipt, promo.itemId, std::int32_t(promo.type));
}

Task<Outcome<StoreDex>> Api::Gift(int index) {
    // Only 1 is the free gift. GuildDailyGiftClaimAsync agrees on 0 and 1 but not beyond: 2 is
    // paid here and free there.
    if (index == 1) return Ask<GiftFreeRequest>();
    return Ask<GiftPaidRequest>();
}

Task<Outcome<BasicClass>> Api::RechargeReceive(int itemId, ItemType itemType) {
    return Ask<RechargeReceiveRequest>(itemId, std::int32_t(itemType));
}

Task<Outcome<BasicClass>> Api::LevelRewardReceive(int itemId, ItemType itemType, int level) {
    return Ask<LevelRewardReceiveRequest>(itemId, std::int32_t(itemType), level);
}

Task<Outcome<BasicClass>> Api::GetLevelMoonReward(int level, int type) {
    return Ask<GetLevelMoonRewardRequest>(level, type);
}

Task<Outcome<PromotionItemRewardResponse>> Api::PickupPromotionItem(int activityId, int itemId) {
    return Ask<PickupPromotionItemRequest>(activityId, itemId);
}

Task<Outcome<SevenDaysGiftMoon>> Api::ClaimMoonGiftOfSeven() {
    // The request does not say which day is claimed, and neither does the one for stars.
    return Ask<ClaimMoonGiftOfSevenRequest>();
}

Task<Outcome<SevenDaysGiftStar>> Api::ClaimStarGiftOfSeven() {
    return Ask<ClaimStarGiftOfSevenRequest>();
}

Task<Outcome<GemsData>> Api::BuyGemCase(int index, bool allOpen) {
    return Ask<BuyGemCaseRequest>(index, allOpen);
}

Task<Outcome<TaskData>> Api::RewardLimit() { return Ask<RewardLimitRequest>(); }

Task<Outcome<>> Api::UpdateWishSuitIdAsync(int suitId) {
    return Ask<UpdateWishSuitIdRequest>(suitId);
}
