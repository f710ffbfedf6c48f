#include "game/equipment/EquipmentChanges.h"

#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/LookScore.h"
#include "game/store/Prices.h"

void ApplyChange(const AccountState& account, const EquipRequest& ask, Nothing) {
    Equip(account.me.item, ask.scheme, ask.itemEquip, ItemType(ask.type));
}

void ApplyChange(const AccountState& account, const UnloadRequest& ask, Nothing) {
    Unload(account.me.item, ask.scheme, ItemType(ask.position));
}

void ApplyChange(const AccountState& account, const UseItemSchemeRequest& ask, Nothing) {
    account.me.itemScheme.*SchemeFor(ItemSchemeType(ask.schemeType)) = ask.scheme;
}

int QualityOf(const Tables& tables, const StructItem& item) {
    const LookMeta* piece = tables.GetLook(item.itemId, item.type);
    return piece ? piece->quality : 0;
}

void ApplyChange(const AccountState& account, const GemSlotsUnlockRequest& ask, Nothing) {
    StructItem* item = GetItemFromRawData(account.me.item, ask.item, ItemType(ask.type));
    if (!item) return;
    const Price price = GetGemSlotUnlockPrice(QualityOf(account.tables, *item));
    StructProfile& purse = account.me.profile;
    (price.type == MoneyType::Moon ? purse.moon : purse.star) -= price.amount;
    item->isUnlockSlot = true;
}

void ApplyChange(const AccountState& account, const AttachOrReplaceGemRequest& ask, Nothing) {
    StructItem* item = GetItemFromRawData(account.me.item, ask.item, ItemType(ask.type));
    if (!item) return;
    std::vector<std::int32_t>& places = GetGemsByScheme(*item, ask.scheme);
    if (ask.position) {
        ReplaceGem(places, *ask.position, ask.gem);
        AddCountByScheme(account.me.gems, *ask.oldGemId, ask.scheme, unitsPerGem);
    } else {
        AddGem(places, ask.gem);
    }
    AddCountByScheme(account.me.gems, ask.gem, ask.scheme, -unitsPerGem);
}

void ApplyChange(const AccountState& account, const UnInlayGemRequest& ask, Nothing) {
    StructItem* item = GetItemFromRawData(account.me.item, ask.item, ItemType(ask.type));
    if (!item) return;
    RemoveGem(GetGemsByScheme(*item, ask.scheme), ask.position);
    AddCountByScheme(account.me.gems, ask.gem, ask.scheme, unitsPerGem);
}

std::int32_t GetEquipScore(const Tables& tables, const StructMe& me, ItemSchemeType purpose) {
    const int scheme = me.itemScheme.*SchemeFor(purpose);
    return GetEquippedLooksScore(tables, ItemNormalize(tables, me.item, scheme).equipLook);
}

void ApplyChange(const AccountState& account, const SetMedalRequest&, Nothing) {
    account.me.profile.medalLast = account.me.profile.medal;
}

void ApplyChange(const AccountState& account, const VerifyAchievementRequest& ask, Nothing) {
    account.me.achievements.push_back({ask.achievementId, account.now});
}

// This request selects a title, or removes it if it is the current one.
void ApplyChange(const AccountState& account, const WearAchievementRequest& ask, Nothing) {
    std::int32_t& worn = account.me.exclusiveAchievement.wearId;
    worn = worn == ask.achievementId ? 0 : ask.achievementId;
}

void ApplyChange(const AccountState& account, const UpdateEnhanceTreasuresRequest& ask, Nothing) {
    account.me.pvpEnhanceTreasures.clear();
    for (const TreasureItem& treasure : ask.treasures)
        if (const TreasureMeta* row = account.tables.FindTreasure(treasure.ID))
            account.me.pvpEnhanceTreasures.push_back({row->id, row->tag2});
}
