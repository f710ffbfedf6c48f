#include <cmath>
#include <map>

#include "forge/tables/CheckedTable.h"
#include "game/data/Quality.h"
#include "game/data/Suits.h"

namespace {

constexpr const char* tableNames[] = {"Head",    "Top",  "Bottom", "Weapon",
                                      "Jewelry", "Ring", "Pet",    "Mount"};

// Ids of costumes, such as those that some treasures put on players. Players cannot own them.
const std::map<ItemType, std::set<std::int32_t>> costumes = {
    {ItemType::HEAD, {11, 12, 23}},
    {ItemType::TOP, {11, 12, 18, 23}},
    {ItemType::BOTTOM, {11, 12}},
    {ItemType::WEAPON, {8}},
};

constexpr std::int32_t singersWeapon = 19;

std::map<std::int32_t, float> GetAttributes(const LookMeta& row) {
    std::map<std::int32_t, float> attributes{{row.k1, row.v1}, {row.k2, row.v2}, {row.k3, row.v3},
                                             {row.k4, row.v4}, {row.k5, row.v5}, {row.k6, row.v6}};
    attributes.erase(0);
    return attributes;
}

std::set<std::int32_t> GetAttributeKeys(const LookMeta& row) {
    std::set<std::int32_t> keys;
    for (const auto& [key, value] : GetAttributes(row)) keys.insert(key);
    return keys;
}

auto GetFieldsSameOnAllLevels(const LookMeta& row) {
    return std::tie(row.title, row.quality, row.set, row.story, row.skinExpose, row.type,
                    row.slashColor, row.headType, row.topType);
}

// Returns the ids of all items of this type that belong to a suit, or only those of legendary
// suits.
std::set<std::int32_t> FindItemsInSuits(ItemType type, bool isLegendary) {
    std::set<std::int32_t> ids;
    const auto add = [&](std::span<const Suit> suits) {
        for (const Suit& suit : suits) ids.insert(suit.itemIds[static_cast<int>(type)]);
    };
    add(LegendSuits());
    if (!isLegendary) add(NormalSuits());
    ids.erase(0);
    return ids;
}

class ItemTableCheck {
public:
    ItemTableCheck(const std::filesystem::path& folder, ItemType type, Faults& faults)
        : type(type), itemTable(folder, tableNames[static_cast<int>(type)], faults) {}

    void CheckItemTable(const std::set<std::int32_t>& knownAttributes,
                        CheckedTable<LookScoreMeta>& scores) {
        std::set<std::int32_t> itemsWithSet;
        std::map<std::int32_t, std::vector<const LookMeta*>> levelsOfItem;
        for (const LookMeta& row : itemTable.rows) {
            levelsOfItem[row.id].push_back(&row);
            if (row.set > 0) itemsWithSet.insert(row.id);
        }
        itemTable.Expect(itemsWithSet == FindItemsInSuits(type, false), "Set",
                         "must be above 0 for items that belong to a suit, and 0 for all others");
        if (costumes.contains(type)) itemTable.RequireRowIds(costumes.at(type));

        for (const auto& [id, rows] : levelsOfItem) {
            CheckItem(*rows[0], knownAttributes);
            CheckItemLevels(rows);
        }
        for (const LookMeta& row : itemTable.rows)
            scores.Expect(std::ranges::any_of(scores.rows,
                                              [&](const LookScoreMeta& score) {
                                                  return score.type == type &&
                                                         score.quality == row.quality &&
                                                         score.level == row.level;
                                              }),
                          "Level",
                          "a row is missing for items with the type and quality of " + row.title +
                              " at level " + std::to_string(row.level) +
                              ": this row defines how much such an item "
                              "adds to a player's equipment score");
    }

private:
    void CheckItem(const LookMeta& first, const std::set<std::int32_t>& knownAttributes) {
        itemTable.Expect((first.quality == Quality::Legendary) ==
                             FindItemsInSuits(type, true).contains(first.id),
                         first, "Quality",
                         "must be 4 for items of legendary suits, and lower for all others");
        std::set<std::int32_t> keys = GetAttributeKeys(first);
        itemTable.Expect(std::ranges::includes(knownAttributes, keys), first, "K1 to K6",
                         "each attribute needs a row in the table Equip");
        keys.insert({1, 2, 4, 7});
        itemTable.Expect(keys.size() <= 6, first, "K1 to K6",
                         "an item can have at most six attributes, including those of its gems");
        if (type != ItemType::WEAPON) return;
        itemTable.Expect(first.type != WeaponType::NONE && GetAttributes(first)[9] > 0, first,
                         "Type", "a weapon needs a type, and a range above 0");
        itemTable.Expect(
            first.slashColor.size() == 6 &&
                first.slashColor.find_first_not_of("0123456789ABCDEF") == std::string::npos,
            first, "SlashColor", "must be a colour: six hexadecimal digits with capital letters");
        itemTable.Expect(
            first.id != singersWeapon || first.type == WeaponType::STAFF, first, "Type",
            "must be STAFF for this weapon, because it belongs to the suit of the singer");
    }

    void CheckItemLevels(const std::vector<const LookMeta*>& rows) {
        const LookMeta& first = *rows[0];
        std::int32_t level = 2 * first.quality - 1;
        const LookMeta* previous = &first;
        for (const LookMeta* row : rows) {
            itemTable.Expect(
                row->level == level++, *row, "Level",
                "must increase by 1 and start at 1, 3, 5 or 7, depending on the quality");
            itemTable.Expect(GetFieldsSameOnAllLevels(*row) == GetFieldsSameOnAllLevels(first),
                             *row, "Title to TopType", "must be the same on all levels of an item");
            bool grows = GetAttributeKeys(*row) == GetAttributeKeys(first);
            for (const auto& [key, value] : GetAttributes(*row))
                grows = grows && std::abs(value) >= std::abs(GetAttributes(*previous)[key]);
            itemTable.Expect(grows, *row, "V1 to V6",
                             "must not decrease from one level to the next");
            previous = row;
        }
        itemTable.Expect(level == 31, first, "Level", "the last level must be 30");
    }

    const ItemType type;
    CheckedTable<LookMeta> itemTable;
};

void CheckSuitSkills(const std::filesystem::path& folder, Faults& faults) {
    CheckedTable<EquipSuitMeta> skills(folder, "EquipSuit", faults);
    for (const Suit& suit : LegendSuits())
        for (int level = 7; level <= 30; ++level)
            skills.Expect(std::ranges::count_if(skills.rows,
                                                [&](const EquipSuitMeta& row) {
                                                    return row.equipId == suit.equipId &&
                                                           row.level == level;
                                                }) == 1,
                          "Level",
                          "there must be exactly one row of the suit skill " +
                              std::to_string(suit.equipId) + " for level " + std::to_string(level));
}

void CheckGemTable(const std::filesystem::path& folder,
                   const std::set<std::int32_t>& knownAttributes, Faults& faults) {
    CheckedTable<GemMeta> gems(folder, "Gem", faults);
    gems.ExpectUniqueRowIds();
    std::set<std::pair<GemType, std::int32_t>> kinds;
    for (const GemMeta& row : gems.rows) {
        kinds.emplace(row.type, row.quality);
        gems.Expect(knownAttributes.contains(row.k1), row, "K1",
                    "this attribute needs a row in the table Equip");
        // The icon of a gem is named "k" followed by 20 + its id. Some of these names already
        // belong to other icons, so gems cannot have the ids that lead to them.
        const std::int32_t icon = 20 + row.id;
        gems.Expect(icon > 20 && !(icon >= 29 && icon <= 33) && !(icon >= 35 && icon <= 38), row,
                    "ID",
                    "its icon k" + std::to_string(icon) + " is already used for something else");
    }
    for (int type = 1; type <= 4; ++type)
        for (int quality = 1; quality <= 4; ++quality)
            gems.Expect(kinds.contains({GemType(type), quality}), "Type",
                        "each of the four types must exist in all four qualities");
}

}  // namespace

void CheckEquipmentTables(const std::filesystem::path& folder, Faults& faults) {
    CheckedTable<EquipData> names(folder, "Equip", faults);
    names.ExpectUniqueRowIds();
    names.RequireRowIds(MakeNumberRange(1, 11));
    names.RequireRowIds({100, 101, 102, 105});
    for (const Suit& suit : LegendSuits()) names.RequireRowIds({suit.equipId});
    for (const EquipData& row : names.rows)
        for (const char* taken : {"unlock", "addGem", "look_suit", "GemId"})
            names.Expect(!row.description.starts_with(taken), row, "Description",
                         "must not start with \"unlock\", \"addGem\", \"look_suit\" or \"GemId\": "
                         "when a player taps on this term, the game would treat the description as "
                         "a command instead of showing it");

    const std::set<std::int32_t> knownAttributes = names.GetColumnValues(&EquipData::id);
    CheckedTable<LookScoreMeta> scores(folder, "LookScore", faults);
    for (int type = 0; type < itemSlotCount; ++type)
        ItemTableCheck(folder, ItemType(type), faults).CheckItemTable(knownAttributes, scores);
    CheckSuitSkills(folder, faults);
    CheckGemTable(folder, knownAttributes, faults);
}
