#include "game/store/StoreChanges.h"

#include "game/data/AddClamped.h"
#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/Progress.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"

static void AddPiece(StructMe& me, std::int32_t id, std::int32_t type, int count = 1) {
    StructItem* item = GetItemFromRawData(me.item, id, ItemType(type));
    if (!item) item = &me.item.emplace_back(StructItem{.itemId = id, .type = ItemType(type)});
    AddClamped(item->count, count);
}

static void TakePieces(StructMe& me, const std::vector<ItemRaw>& pieces) {
    for (const ItemRaw& piece : pieces) {
        AddPiece(me, piece.itemId, std::int32_t(piece.type), piece.count);
        AddClamped(me.profile.star, piece.star);
        AddClamped(me.profile.moon, piece.moon);
    }
}

void ApplyDraw(StructMe& me, const StoreDex& drawn) {
    me.dream.legendCount = drawn.legendCount;
    me.dream.wishCount = drawn.wishCount;
    TakePieces(me, drawn.item);
}

// --- purchases with dust

void ApplyChange(const AccountState& account, const BuyRequest& ask, const StoreDex& drawn) {
    StructMe& me = account.me;
    if (ask.index == winChestIndex) {
        me.dream.taskCount -= ChestsForWins(me.dream.taskCount, ask.allOpen) * winsForChest;
    } else {
        MarkOpened(me.dream, starChests[ask.index], account.now);
        me.profile.star -= StoreCost(ask.index, TypeStore::STARDREAM);
    }
    ApplyDraw(me, drawn);
}

void ApplyChange(const AccountState& account, const GachaMoonChestRequest& ask,
                 const StoreDex& drawn) {
    StructMe& me = account.me;
    const MoonChestPrice price = GetMoonChestPrice(ask.isOneTime, me.dream.moonChest0);
    me.dream.dreamMoon = account.now;
    me.dream.dreamMoonCount += MoonChestCount(ask.isOneTime);
    me.dream.moonChest0 -= price.tickets;
    me.profile.moon -= price.moon;
    ApplyDraw(me, drawn);
}

void ApplyChange(const AccountState& account, const UpdateWishSuitIdRequest& ask, Nothing) {
    account.me.dream.wishSuitId = ask.suitId;
}

void ApplyChange(const AccountState& account, const BuyStarRequest&, const StructUserRaw& answer) {
    account.me.profile.star = answer.profile.star;
    account.me.profile.moon = answer.profile.moon;
}

void ApplyChange(const AccountState& account, const BuyPromoRequest& ask, Nothing) {
    for (StructPromo& offer : account.me.promoList) {
        if (offer.idReceipt != ask.idReceipt) continue;
        offer.hasPurchased = 1;
        account.me.profile.moon -= offer.price;
    }
    AddPiece(account.me, ask.idItem, ask.typeItem);
}

void ApplyChange(const AccountState& account, const BuyGemCaseRequest& ask, const GemsData& drawn) {
    StructMe& me = account.me;
    if (ask.index == winGemChestIndex)
        me.dream.gemChest -= ask.allOpen ? me.dream.gemChest : 1;
    else
        (ask.index == 0 ? me.profile.star : me.profile.moon) -=
            StoreCost(ask.index, TypeStore::GEMCASE);
    for (const GemItem& gem : drawn.gems)
        for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
            AddCountByScheme(me.gems, gem.gemId, scheme, GetCountByScheme(gem, scheme));
}

// --- gifts

void ApplyChange(const AccountState& account, const GiftFreeRequest&, const StoreDex& drawn) {
    account.me.dream.giftStar = account.now;
    ApplyDraw(account.me, drawn);
}

void ApplyChange(const AccountState& account, const GiftPaidRequest&, const StoreDex& drawn) {
    account.me.dream.giftMoon = account.now;
    ApplyDraw(account.me, drawn);
}

void ApplyChange(const AccountState& account, const ClaimStarGiftOfSevenRequest&,
                 const SevenDaysGiftStar& drawn) {
    account.me.sevenDays.hasReceived = true;
    TakePieces(account.me, drawn.item);
}

void ApplyChange(const AccountState& account, const ClaimMoonGiftOfSevenRequest&,
                 const SevenDaysGiftMoon& chests) {
    account.me.sevenDays.hasReceived = true;
    account.me.dream.moonChest0 = chests.content;
}

// --- rewards

static void GainMoon(StructMe& me, const BasicClass& moon) {
    AddClamped(me.profile.moon, moon.Number().value_or(0));
}

void ApplyChange(const AccountState& account, const GetLevelMoonRewardRequest& ask,
                 const BasicClass& moon) {
    StructLevelReward& claimed = account.me.levelReward;
    (ask.type ? claimed.paid : claimed.free) = ask.level;
    GainMoon(account.me, moon);
}

void ApplyChange(const AccountState& account, const GetSeasonalRankMoonRewardRequest& ask,
                 const BasicClass& moon) {
    (ask.type ? account.season.paid : account.season.free) = ask.battle;
    GainMoon(account.me, moon);
}

void ApplyChange(const AccountState& account, const LevelRewardReceiveRequest& ask,
                 const BasicClass&) {
    if (std::int32_t* received = GetLegendClaimFlag(account.me.levelReward, ask.level))
        *received = 1;
    AddPiece(account.me, ask.itemId, ask.itemType);
}

void ApplyChange(const AccountState& account, const SeasonalRankRewardReceiveRequest& ask,
                 const BasicClass&) {
    account.season.legend5 = 1;
    AddPiece(account.me, ask.itemId, ask.itemType);
}

void ApplyChange(const AccountState& account, const RechargeReceiveRequest& ask,
                 const BasicClass& sum) {
    account.me.recharge.received = std::int32_t(sum.Number().value_or(0));
    AddPiece(account.me, ask.item, ask.type);
}

void ApplyChange(const AccountState& account, const GetSeasonalRankTaskRewardRequest&,
                 const BasicClass& moon) {
    GainMoon(account.me, moon);
}

void ApplyChange(const AccountState& account, const PickupPromotionItemRequest& ask,
                 const PromotionItemRewardResponse& answer) {
    StructMe& me = account.me;
    for (PromotionItem& item : me.promotionActivity.promotions) {
        if (item.id != ask.itemId) continue;
        item.hasPurchased = 1;
        if (item.type == PromotionType::PromotionSpecifiedLookItem)
            AddPiece(me, item.itemId, std::int32_t(item.itemType));
    }
    me.dream.moonChest0 += answer.promotionReward.moonChest;
    AddClamped(me.profile.star, answer.promotionReward.star);
    AddClamped(me.profile.moon, answer.promotionReward.moon);
}
