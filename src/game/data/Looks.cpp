#include "game/data/Looks.h"

#include <algorithm>

#include "game/data/Gems.h"
#include "game/data/Quality.h"

static constexpr int plain[] = {1,    3,    7,    13,   23,   43,   93,   193,  293,  393,
                                493,  593,  793,  993,  1193, 1393, 1593, 1793, 1993, 2193,
                                2393, 2593, 2793, 2993, 3193, 3393, 3593, 3793, 3993, 4193};
static constexpr int rare[] = {1,   3,   7,   13,  23,  43,  63,  83,  103, 123,
                               173, 223, 273, 323, 373, 423, 473, 523, 573, 623,
                               673, 723, 773, 823, 873, 923, 973, 1023};
static constexpr int epic[] = {1,   3,   7,   13,  19,  25,  31,  37,  43,  63,  83,  103, 123,
                               143, 168, 193, 218, 243, 268, 293, 318, 343, 368, 393, 418, 443};
static constexpr int legendary[] = {1,  3,  5,  7,  9,  11, 13, 15, 17, 19, 21, 23,
                                    25, 27, 29, 31, 33, 35, 37, 39, 41, 43, 45, 47};

std::span<const int> CopiesPerLevel(int quality) {
    switch (quality) {
        case 1:
            return plain;
        case 2:
            return rare;
        case 3:
            return epic;
        case 4:
            return legendary;
        default:
            return {};
    }
}

static int Reached(std::span<const int> counts, int count) {
    return static_cast<int>(std::ranges::upper_bound(counts, count) - counts.begin());
}

static int LevelAfter(int reached, int quality) {
    return std::min(LookMaxLevel, 2 * quality - 1 + std::max(reached - 1, 0));
}

int GetLookLevel(const LookItem& piece) {
    const std::span<const int> counts = CopiesPerLevel(piece.quality);
    if (counts.empty()) return 0;
    return LevelAfter(Reached(counts, piece.count), piece.quality);
}

LookLevel CountToLevel(int count, int quality) {
    const std::span<const int> counts = CopiesPerLevel(quality);
    if (counts.empty()) return {};
    const int reached = Reached(counts, count);
    const int level = LevelAfter(reached, quality);
    // At the highest level the progress bar is full. Before the first copy, the bar has the length
    // of the first level.
    const int step = std::clamp(reached, 1, static_cast<int>(counts.size()) - 1);
    const int size = counts[step] - counts[step - 1];
    if (level == LookMaxLevel) return {level, size, size};
    return {level, std::max(count - (reached ? counts[reached - 1] : 0), 0), size};
}

std::string GetImageUri(const LookItem& piece) {
    static constexpr const char* names[] = {"head",    "top",  "bottom", "weapon",
                                            "jewelry", "ring", "pet",    "mount"};
    const auto type = static_cast<std::size_t>(piece.typeItem);
    return type < slots ? names[type] + std::to_string(piece.id) : "";
}

LookItem WithQuality(const Tables& tables, LookItem piece) {
    const LookMeta* row = tables.GetLook(piece.id, piece.typeItem);
    piece.quality = row ? row->quality : 0;
    return piece;
}

const LookScoreMeta* GetLookScore(const Tables& tables, const LookItem& piece) {
    return tables.GetLookScore(piece.quality, GetLookLevel(piece), piece.typeItem);
}

// Returns the factor for an item's attributes at a player level. Epic and legendary items only
// reach their full strength at the highest level.
static float GrowthFactor(const Tables& tables, int quality, int playerLevel) {
    if (quality < Quality::Epic) return 1;
    const GrowthData& growth = tables.GetGrowth(playerLevel);
    return quality == Quality::Epic ? growth.growthPurple : growth.growthOrange;
}

AttrsWrapper GetAttrsWrapper(const Tables& tables, const LookItem& piece, int playerLevel) {
    const LookMeta* row = tables.GetLook(piece.id, GetLookLevel(piece), piece.typeItem);
    if (!row) return {};
    AttrsWrapper all(*row, GrowthFactor(tables, row->quality, playerLevel));
    for (std::int32_t gem : piece.attachGems)
        if (const GemMeta* row = tables.FindGem(gem)) all.Add(AttrsWrapper(*row));
    return all;
}

std::optional<LookFacade> ToLookFacade(const Tables& tables, const LookItem& piece, bool myself,
                                       int playerLevel) {
    const LookMeta* story = tables.GetLook(piece.id, LookStoryLevel, piece.typeItem);
    if (!story) return {};
    LookItem known = piece;
    known.quality = story->quality;

    LookFacade facade{
        .title = story->title,
        .story = story->story,
        .imageUri = GetImageUri(known),
        .level = GetLookLevel(known),
        .quality = known.quality,
        .attributes = GetAttrsWrapper(tables, known, playerLevel).GetAttrSpanDesc(tables)};
    facade.attributesAndGems = facade.attributes;
    const AttrsWrapper::Span gems = GetGemSpanDesc(known, myself);
    if (!gems.keys.empty()) {
        facade.attributesAndGems.keys += "\n" + gems.keys;
        facade.attributesAndGems.values += "\n" + gems.values;
    }
    return facade;
}
