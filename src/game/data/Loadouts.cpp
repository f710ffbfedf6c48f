#include "game/data/Loadouts.h"

#include <algorithm>

#include "game/data/Looks.h"
#include "game/data/StructItem.h"

int NormalizeItemScheme(int scheme) {
    return scheme >= ItemSchemeMin && scheme <= ItemSchemeMax ? scheme : ItemSchemeMin;
}

const char* GetItemSchemeName(int scheme) {
    constexpr const char* names[] = {"A", "B", "C", "D"};
    return names[NormalizeItemScheme(scheme) - 1];
}

template <class Value>
static Value& SelectByLoadout(int scheme, Value& a, Value& b, Value& c, Value& d) {
    return scheme == 2 ? b : scheme == 3 ? c : scheme == 4 ? d : a;
}

std::int32_t& GetPositionByScheme(StructItem& item, int scheme) {
    return SelectByLoadout(scheme, item.position, item.positionB, item.positionC, item.positionD);
}
std::int32_t GetPositionByScheme(const StructItem& item, int scheme) {
    return SelectByLoadout(scheme, item.position, item.positionB, item.positionC, item.positionD);
}
std::vector<std::int32_t>& GetGemsByScheme(StructItem& item, int scheme) {
    return SelectByLoadout(scheme, item.gems, item.gemsB, item.gemsC, item.gemsD);
}
const std::vector<std::int32_t>& GetGemsByScheme(const StructItem& item, int scheme) {
    return SelectByLoadout(scheme, item.gems, item.gemsB, item.gemsC, item.gemsD);
}
std::int32_t& GetCountByScheme(GemItem& gem, int scheme) {
    return SelectByLoadout(scheme, gem.count, gem.countB, gem.countC, gem.countD);
}
std::int32_t GetCountByScheme(const GemItem& gem, int scheme) {
    return SelectByLoadout(scheme, gem.count, gem.countB, gem.countC, gem.countD);
}
std::int32_t GetCountByScheme(const LookItem& gem, int scheme) {
    return SelectByLoadout(scheme, gem.count, gem.countB, gem.countC, gem.countD);
}

const StructItem* GetItemFromRawData(const std::vector<StructItem>& items, int id, ItemType type) {
    const auto item = std::ranges::find_if(
        items, [=](const StructItem& item) { return item.itemId == id && item.type == type; });
    return item == items.end() ? nullptr : &*item;
}

StructItem* GetItemFromRawData(std::vector<StructItem>& items, int id, ItemType type) {
    return const_cast<StructItem*>(GetItemFromRawData(std::as_const(items), id, type));
}

bool Unload(std::vector<StructItem>& items, int scheme, ItemType type) {
    auto equipped = std::ranges::find_if(items, [=](const StructItem& item) {
        return GetPositionByScheme(item, scheme) == static_cast<std::int32_t>(type);
    });
    if (equipped == items.end()) return false;
    GetPositionByScheme(*equipped, scheme) = unequippedPosition;
    return true;
}

bool Equip(std::vector<StructItem>& items, int scheme, int id, ItemType type) {
    StructItem* item = GetItemFromRawData(items, id, type);
    if (!item) return false;
    Unload(items, scheme, type);
    GetPositionByScheme(*item, scheme) = static_cast<std::int32_t>(type);
    return true;
}

// Items of unknown types come from a newer version of the game and are skipped.
static bool IsKnownType(ItemType type) { return static_cast<std::size_t>(type) < itemSlotCount; }

EquippedAndOtherItems ItemNormalize(const Tables& tables, const std::vector<StructItem>& items,
                                    int scheme) {
    // If two items are in the same slot, the later one is equipped and the other one is not.
    std::array<const StructItem*, itemSlotCount> equipped{};
    for (const StructItem& item : items) {
        const std::int32_t position = GetPositionByScheme(item, scheme);
        if (IsKnownType(item.type) && position >= 0 && position < itemSlotCount)
            equipped[position] = &item;
    }
    EquippedAndOtherItems normalized;
    for (const StructItem& item : items) {
        if (!IsKnownType(item.type)) continue;
        LookItem lookItem = FillInQuality(tables, {.id = item.itemId,
                                                   .count = item.count,
                                                   .typeItem = item.type,
                                                   .slotUnlock = item.isUnlockSlot,
                                                   .attachGems = GetGemsByScheme(item, scheme)});
        auto slot = std::ranges::find(equipped, &item);
        if (slot == equipped.end()) {
            normalized.itemLook.push_back(std::move(lookItem));
        } else {
            normalized.equipLook[slot - equipped.begin()] = std::move(lookItem);
        }
    }
    return normalized;
}
