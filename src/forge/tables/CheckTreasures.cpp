#include "forge/tables/CheckedTable.h"
#include "forge/tables/Families.h"
#include "game/data/Terms.h"

// What a treasure must be; the battle knows each by its id.
static TreasureMeta Expected(std::int32_t id) {
    for (const TreasureFamily& family : treasureFamilies) {
        const std::int32_t tier = id - family.first + 1;
        if (tier < 1 || tier > 4) continue;
        return {.tag1 = family.tag,
                .tag2 = tier,
                .category = tier == 1 ? family.category : TreasureCategory::NONE};
    }
    return {.tag1 = TreasureTag::NPC,  // gifts of people met in a dream
            .tag2 = id == 121 ? 1 : 3,
            .category = id == 116 ? TreasureCategory::TRANSFORM : TreasureCategory::NONE};
}

static std::string UnknownTerm(std::string_view text) {
    for (std::size_t start = 0; (start = text.find('<', start)) != text.npos; ++start) {
        const std::string_view term = text.substr(start + 1, text.find('>', start) - start - 1);
        if (!IsTerm(term)) return std::string(term);
    }
    return {};
}

void CheckTreasures(const std::filesystem::path& share, Faults& faults) {
    CheckedTable<TreasureMeta> treasures(share, "Treasure", faults);
    treasures.WantEachOnce();
    treasures.WantIds(Range(58, 137));
    std::set<TreasureTag> forBosses;
    for (const TreasureMeta& row : treasures.rows) {
        const TreasureMeta expected = Expected(row.id);
        treasures.Want(row.tag1 == expected.tag1 && row.tag2 == expected.tag2, row, "Tag1, Tag2",
                       "belong to another id");
        treasures.Want(row.category == expected.category, row, "Category",
                       "is not what this treasure shows");
        treasures.Want(Wide(row.title) <= 7, row, "Title", "at most 7 letters");
        treasures.Want(Wide(row.content) <= 28, row, "Content", "at most 28 letters");
        const std::string unknown = UnknownTerm(row.description);
        treasures.Want(unknown.empty(), row, "Description",
                       "the game explains no <" + unknown + ">");
        if (row.pvpMode == 1) forBosses.insert(row.tag1);
    }
    treasures.Want(forBosses.size() >= 7, "PvpMode", "1 for at least seven families");
}
