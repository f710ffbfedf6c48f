#include "game/equipment/EquipmentChanges.h"

#include "game/data/EquipmentRows.h"
#include "game/data/GemSlots.h"
#include "game/data/ItemScheme.h"
#include "game/data/Loadouts.h"
#include "game/data/LookScore.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"
#include "game/data/TreasureRows.h"
#include "game/store/Prices.h"

void ApplyChange(const AccountState& account, const EquipRequest& request, NoData) {
    Equip(account.me.item, request.scheme, request.itemEquip, ItemType(request.type));
}

void ApplyChange(const AccountState& account, const UnloadRequest& request, NoData) {
    Unload(account.me.item, request.scheme, ItemType(request.position));
}

void ApplyChange(const AccountState& account, const UseItemSchemeRequest& request, NoData) {
    account.me.itemScheme.*GetSchemeField(ItemSchemeType(request.schemeType)) = request.scheme;
}

int GetQuality(const Tables& tables, const StructItem& item) {
    const LookMeta* row = tables.GetLook(item.itemId, item.type);
    return row ? row->quality : 0;
}

void ApplyChange(const AccountState& account, const GemSlotsUnlockRequest& request, NoData) {
    StructItem* item = GetItemFromRawData(account.me.item, request.item, ItemType(request.type));
    if (!item) return;
    const Price price = GetGemSlotUnlockPrice(GetQuality(account.tables, *item));
    StructProfile& profile = account.me.profile;
    (price.type == MoneyType::Moon ? profile.moon : profile.star) -= price.amount;
    item->isUnlockSlot = true;
}

void ApplyChange(const AccountState& account, const AttachOrReplaceGemRequest& request, NoData) {
    StructItem* item = GetItemFromRawData(account.me.item, request.item, ItemType(request.type));
    if (!item) return;
    std::vector<std::int32_t>& gemSlots = GetGemsByScheme(*item, request.scheme);
    if (request.position) {
        ReplaceGem(gemSlots, *request.position, request.gem);
        AddCountByScheme(account.me.gems, *request.oldGemId, request.scheme, unitsPerGem);
    } else {
        AddGem(gemSlots, request.gem);
    }
    AddCountByScheme(account.me.gems, request.gem, request.scheme, -unitsPerGem);
}

void ApplyChange(const AccountState& account, const UnInlayGemRequest& request, NoData) {
    StructItem* item = GetItemFromRawData(account.me.item, request.item, ItemType(request.type));
    if (!item) return;
    RemoveGem(GetGemsByScheme(*item, request.scheme), request.position);
    AddCountByScheme(account.me.gems, request.gem, request.scheme, unitsPerGem);
}

std::int32_t GetEquipScore(const Tables& tables, const StructMe& me, ItemSchemeType purpose) {
    const int scheme = me.itemScheme.*GetSchemeField(purpose);
    return GetEquippedLooksScore(tables, ItemNormalize(tables, me.item, scheme).equipLook);
}

void ApplyChange(const AccountState& account, const SetMedalRequest&, NoData) {
    account.me.profile.medalLast = account.me.profile.medal;
}

void ApplyChange(const AccountState& account, const VerifyAchievementRequest& request, NoData) {
    account.me.achievements.push_back({request.achievementId, account.now});
}

// Players can show one achievement as their title. This request selects it. If it is the current
// title already, the player has none afterwards.
void ApplyChange(const AccountState& account, const WearAchievementRequest& request, NoData) {
    std::int32_t& currentTitle = account.me.exclusiveAchievement.wearId;
    currentTitle = currentTitle == request.achievementId ? 0 : request.achievementId;
}

void ApplyChange(const AccountState& account, const UpdateEnhanceTreasuresRequest& request,
                 NoData) {
    account.me.pvpEnhanceTreasures.clear();
    for (const TreasureItem& treasure : request.treasures)
        if (const TreasureMeta* row = account.tables.FindTreasure(treasure.ID))
            account.me.pvpEnhanceTreasures.push_back({row->id, row->tag2});
}
