#include "server/LootTable.h"

#include "game/data/EquipmentRows.h"
#include "game/data/LevelRows.h"
#include "game/data/LookItem.h"
#include "game/data/Tables.h"
#include "game/home/LevelUnlocks.h"
#include "server/RandomSource.h"

static constexpr ItemType chestItemTypes[] = {ItemType::HEAD,   ItemType::TOP,     ItemType::BOTTOM,
                                              ItemType::WEAPON, ItemType::JEWELRY, ItemType::RING,
                                              ItemType::PET,    ItemType::MOUNT};

LootTable::LootTable(const Tables& tables) {
    for (const ItemType type : chestItemTypes) {
        std::int32_t lastId = 0;
        for (const LookMeta& row : tables.GetLooks(type)) {
            const bool isCostume = row.set == 0;
            if (row.id != lastId && !isCostume)
                itemsByQuality.at(row.quality).push_back({row.id, type, row.quality});
            lastId = row.id;
        }
    }
    for (const MedalData& row : tables.GetAllMedals())
        if (const auto unlockedItem = GetUnlockedItem(row))
            for (std::vector<Item>& items : itemsByQuality)
                for (Item& item : items)
                    if (item.id == unlockedItem->id && item.type == unlockedItem->typeItem)
                        item.unlockLevel = row.level;
}

const LootTable::Item& LootTable::PickRandomItem(int quality, RandomSource& random) const {
    const std::vector<Item>& items = itemsByQuality.at(quality);
    return items.at(RandomBelow(static_cast<int>(items.size()), random));
}

const LootTable::Item& LootTable::PickItemForStarChest(int quality, int playerLevel,
                                                       RandomSource& random) const {
    for (;;)
        if (const Item& item = PickRandomItem(quality, random); item.unlockLevel <= playerLevel)
            return item;
}
