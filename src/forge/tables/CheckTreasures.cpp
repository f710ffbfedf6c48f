#include "forge/tables/CheckedTable.h"
#include "game/data/Terms.h"
#include "game/data/TreasureIds.h"

static std::string FindUnknownTerm(std::string_view text) {
    for (std::size_t start = 0; (start = text.find('<', start)) != text.npos; ++start) {
        const std::string_view term = text.substr(start + 1, text.find('>', start) - start - 1);
        if (!IsGameTerm(term)) return std::string(term);
    }
    return {};
}

void CheckTreasureTables(const std::filesystem::path& folder, Faults& faults) {
    CheckedTable<TreasureMeta> treasures(folder, "Treasure", faults);
    treasures.ExpectUniqueRowIds();
    treasures.RequireRowIds(MakeNumberRange(TreasureId::PocketHole, TreasureId::End - 1));
    std::set<std::int32_t> families, forBosses;
    for (const TreasureMeta& row : treasures.rows) {
        treasures.Expect(MeasureTextWidth(row.title) <= 7, row, "Title",
                         "must have at most 7 Chinese characters");
        treasures.Expect(MeasureTextWidth(row.content) <= 28, row, "Content",
                         "must have at most 28 Chinese characters");
        const std::string unknown = FindUnknownTerm(row.description);
        treasures.Expect(
            unknown.empty(), row, "Description",
            "the game cannot explain this term, which the description marks with < and >: <" +
                unknown + ">");
        if (row.tag2 == 1) families.insert(row.tag1);
        if (row.pvpMode == 1) forBosses.insert(row.tag1);
    }
    const std::set<std::int32_t> tags = treasures.GetColumnValues(&TreasureMeta::tag1);
    treasures.Expect(
        families == tags && tags == MakeNumberRange(1, static_cast<std::int32_t>(tags.size())),
        "Tag1",
        "the families of treasures must be numbered from 1 without gaps, and each family needs a "
        "treasure of tier 1");
    treasures.Expect(forBosses.size() >= 7, "PvpMode",
                     "at least seven families need a treasure with a 1 here: only these treasures "
                     "are allowed for bosses that copy a player");
}
