#include "game/store/StoreChanges.h"

#include "game/data/AddClamped.h"
#include "game/data/GemSlots.h"
#include "game/data/GuildStats.h"
#include "game/data/Loadouts.h"
#include "game/data/Progress.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"

static void AddItem(StructMe& me, std::int32_t id, std::int32_t type, int count = 1) {
    StructItem* item = GetItemFromRawData(me.item, id, ItemType(type));
    if (!item) item = &me.item.emplace_back(StructItem{.itemId = id, .type = ItemType(type)});
    AddClamped(item->count, count);
}

static void AddDrawnItems(StructMe& me, const std::vector<ItemRaw>& items) {
    for (const ItemRaw& item : items) {
        AddItem(me, item.itemId, std::int32_t(item.type), item.count);
        AddClamped(me.profile.star, item.star);
        AddClamped(me.profile.moon, item.moon);
    }
}

void ApplyChestDraw(StructMe& me, const StoreDex& drawn) {
    me.dream.legendCount = drawn.legendCount;
    me.dream.wishCount = drawn.wishCount;
    AddDrawnItems(me, drawn.item);
}

void ApplyChange(const AccountState& account, const BuyRequest& request, const StoreDex& drawn) {
    StructMe& me = account.me;
    if (request.index == winChestIndex) {
        me.dream.taskCount -=
            CountOpenableWinChests(me.dream.taskCount, request.allOpen) * winsPerChest;
    } else {
        MarkChestOpened(me.dream, starChests[request.index], account.now);
        me.profile.star -= StoreCost(request.index, TypeStore::STARDREAM);
    }
    ApplyChestDraw(me, drawn);
}

void ApplyChange(const AccountState& account, const GachaMoonChestRequest& request,
                 const StoreDex& drawn) {
    StructMe& me = account.me;
    const MoonChestPrice price = GetMoonChestPrice(request.isOneTime, me.dream.moonChest0);
    me.dream.dreamMoon = account.now;
    me.dream.dreamMoonCount += GetMoonChestCount(request.isOneTime);
    me.dream.moonChest0 -= price.tickets;
    me.profile.moon -= price.moon;
    ApplyChestDraw(me, drawn);
}

void ApplyChange(const AccountState& account, const UpdateWishSuitIdRequest& request, NoData) {
    account.me.dream.wishSuitId = request.suitId;
}

void ApplyChange(const AccountState& account, const BuyStarRequest&,
                 const StructUserRaw& response) {
    account.me.profile.star = response.profile.star;
    account.me.profile.moon = response.profile.moon;
}

void ApplyChange(const AccountState& account, const BuyPromoRequest& request, NoData) {
    for (StructPromo& offer : account.me.promoList) {
        if (offer.idReceipt != request.idReceipt) continue;
        offer.hasPurchased = 1;
        account.me.profile.moon -= offer.price;
    }
    AddItem(account.me, request.idItem, request.typeItem);
}

void ApplyChange(const AccountState& account, const BuyGemCaseRequest& request,
                 const GemsData& drawn) {
    StructMe& me = account.me;
    if (request.index == winGemChestIndex)
        me.dream.gemChest -= request.allOpen ? me.dream.gemChest : 1;
    else
        (request.index == 0 ? me.profile.star : me.profile.moon) -=
            StoreCost(request.index, TypeStore::GEMCASE);
    for (const GemItem& gem : drawn.gems)
        for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
            AddCountByScheme(me.gems, gem.gemId, scheme, GetCountByScheme(gem, scheme));
}

void ApplyChange(const AccountState& account, const GiftFreeRequest&, const StoreDex& drawn) {
    account.me.dream.giftStar = account.now;
    ApplyChestDraw(account.me, drawn);
}

void ApplyChange(const AccountState& account, const GiftPaidRequest&, const StoreDex& drawn) {
    account.me.dream.giftMoon = account.now;
    ApplyChestDraw(account.me, drawn);
}

void ApplyChange(const AccountState& account, const GuildGiftFreeRequest&,
                 const StoreDex& chestContents) {
    account.guild.freeAt = account.now;
    ApplyChestDraw(account.me, chestContents);
}

void ApplyChange(const AccountState& account, const GuildGiftPaidRequest&,
                 const StoreDex& chestContents) {
    account.guild.paidAt = account.now;
    ApplyChestDraw(account.me, chestContents);
}

void ApplyChange(const AccountState& account, const ClaimStarGiftOfSevenRequest&,
                 const SevenDaysGiftStar& drawn) {
    account.me.sevenDays.hasReceived = true;
    AddDrawnItems(account.me, drawn.item);
}

void ApplyChange(const AccountState& account, const ClaimMoonGiftOfSevenRequest&,
                 const SevenDaysGiftMoon& chests) {
    account.me.sevenDays.hasReceived = true;
    account.me.dream.moonChest0 = chests.content;
}

static void AddMoonDust(StructMe& me, const BasicClass& moon) {
    AddClamped(me.profile.moon, moon.ToNumber().value_or(0));
}

void ApplyChange(const AccountState& account, const GetLevelMoonRewardRequest& request,
                 const BasicClass& moon) {
    StructLevelReward& claimed = account.me.levelReward;
    (request.type ? claimed.paid : claimed.free) = request.level;
    AddMoonDust(account.me, moon);
}

void ApplyChange(const AccountState& account, const GetSeasonalRankMoonRewardRequest& request,
                 const BasicClass& moon) {
    (request.type ? account.season.paid : account.season.free) = request.battle;
    AddMoonDust(account.me, moon);
}

void ApplyChange(const AccountState& account, const LevelRewardReceiveRequest& request,
                 const BasicClass&) {
    if (std::int32_t* claimFlag = GetLegendItemClaimFlag(account.me.levelReward, request.level))
        *claimFlag = 1;
    AddItem(account.me, request.itemId, request.itemType);
}

void ApplyChange(const AccountState& account, const SeasonalRankRewardReceiveRequest& request,
                 const BasicClass&) {
    account.season.legend5 = 1;
    AddItem(account.me, request.itemId, request.itemType);
}

void ApplyChange(const AccountState& account, const RechargeReceiveRequest& request,
                 const BasicClass& sum) {
    account.me.recharge.received = std::int32_t(sum.ToNumber().value_or(0));
    AddItem(account.me, request.item, request.type);
}

void ApplyChange(const AccountState& account, const GetSeasonalRankTaskRewardRequest&,
                 const BasicClass& moon) {
    AddMoonDust(account.me, moon);
}

void ApplyChange(const AccountState& account, const PickupPromotionItemRequest& request,
                 const PromotionItemRewardResponse& response) {
    StructMe& me = account.me;
    for (PromotionItem& item : me.promotionActivity.promotions) {
        if (item.id != request.itemId) continue;
        item.hasPurchased = 1;
        if (item.type == PromotionType::PromotionSpecifiedLookItem)
            AddItem(me, item.itemId, std::int32_t(item.itemType));
    }
    me.dream.moonChest0 += response.promotionReward.moonChest;
    AddClamped(me.profile.star, response.promotionReward.star);
    AddClamped(me.profile.moon, response.promotionReward.moon);
}
