/*
 * Sorts items and gems with stable sorts, so entries with equal keys keep the order in which they
 * came. A negated number in a key puts higher values first.
 */
#include "game/equipment/Inventory.h"

#include <algorithm>
#include <tuple>

#include "game/data/EquipmentRows.h"
#include "game/data/Gems.h"
#include "game/data/Loadouts.h"
#include "game/data/StructItem.h"
#include "game/data/Tables.h"

std::vector<LookItem> SortItems(const Tables& tables, std::vector<LookItem> items,
                                ItemOrder order) {
    // The sort key needs `set`, so it is filled in first. An item without a table row keeps the
    // value it came with.
    for (LookItem& item : items)
        if (const LookMeta* row = tables.GetLook(item.id, item.typeItem)) item.set = row->set;
    std::ranges::stable_sort(items, {}, [order](const LookItem& item) {
        // -1 puts weapons ahead of the other types in ByPosition. BySuit uses the plain type
        // number.
        const int type = item.typeItem == ItemType::WEAPON ? -1 : int(item.typeItem);
        return order == ItemOrder::ByPosition ? std::tuple(type, -item.set)
                                              : std::tuple(-item.set, int(item.typeItem));
    });
    return items;
}

std::vector<LookItem> GetUnusedGems(const Tables& tables, const std::vector<GemItem>& gems,
                                    int scheme, int minCount) {
    std::vector<LookItem> unusedGems;
    // With a `minCount` of 100, a gem with 250 fragments is listed once, and one with 99 is left
    // out.
    for (const GemItem& gem : gems)
        if (GetCountByScheme(gem, scheme) >= minCount)
            if (auto item = ToLookItem(tables, gem)) unusedGems.push_back(std::move(*item));
    std::ranges::stable_sort(
        unusedGems, {}, [](const LookItem& gem) { return std::pair(-gem.quality, gem.typeGem); });
    return unusedGems;
}
