#include "game/data/Gems.h"

#include <algorithm>

#include "game/data/Loadouts.h"
#include "game/data/RichText.h"

std::string GemCntNice(int count) {
    if (count < 100) return "";
    return count > 99999 ? "999+" : "×" + std::to_string(GemCntPrecise(count));
}

const char* GetImageUri(GemType type) {
    switch (type) {
        case GemType::OBSIDIAN:
            return "obsidian";
        case GemType::AMBER:
            return "amber";
        case GemType::DIAMOND:
            return "diamond";
        case GemType::CRYSTAL:
            return "crystal";
        default:
            throw std::out_of_range("unknown type of gem: " +
                                    std::to_string(static_cast<int>(type)));
    }
}

std::optional<LookItem> ToLookItem(const Tables& tables, const GemItem& gem) {
    const GemMeta* row = tables.FindGem(gem.gemId);
    if (!row) return {};
    return LookItem{.id = gem.gemId,
                    .count = gem.count,
                    .countB = gem.countB,
                    .countC = gem.countC,
                    .countD = gem.countD,
                    .quality = row->quality,
                    .typeGem = row->type};
}

std::optional<GemFacade> ToGemFacade(const Tables& tables, const LookItem& gem, int itemScheme) {
    const GemMeta* row = tables.FindGem(gem.id);
    if (!row) return {};
    return GemFacade{.id = gem.id,
                     .title = row->name,
                     .story = row->story,
                     .imageUri = GetImageUri(row->type),
                     .leftCount = GetCountByScheme(gem, itemScheme),
                     .quality = row->quality,
                     .attributes = AttrsWrapper(*row).GetAttrSpanDesc(tables)};
}

// Returns the gem ids in the gem slots that a player can see; 0 is an empty slot. Other players do
// not see empty slots.
static std::vector<std::int32_t> Places(const LookItem& piece, bool myself) {
    std::vector<std::int32_t> gems = piece.attachGems;
    if (myself) {
        gems.resize(std::max<std::size_t>(gems.size(), piece.quality * 2));
    } else {
        std::erase_if(gems, [](std::int32_t gem) { return gem < 1; });
    }
    return gems;
}

static std::string GemsLine(const LookItem& piece, bool myself) {
    if (!piece.slotUnlock) return AttributeLink(CommandUnlock, 16);
    const std::vector<std::int32_t> gems = Places(piece, myself);
    const std::size_t lineBreak = gems.size() >= 7 ? 3 : gems.size() >= 5 ? 2 : gems.size();
    std::string line;
    for (std::size_t i = 0; i < gems.size(); ++i) {
        const std::string place = std::to_string(gems[i]) + "," + CommandGemIdx + std::to_string(i);
        line += gems[i] < 1 ? " " + AttributeLink(CommandAddGem, 17)
                            : " " + AttributeLink(CommandGemID + place, 20 + gems[i]);
        if (i == lineBreak) line += "\n";
    }
    return line;
}

AttrsWrapper::Span GetGemSpanDesc(const LookItem& piece, bool myself) {
    const bool isShown = myself || (piece.slotUnlock && !Places(piece, false).empty());
    if (!isShown) return {};
    return {AttributeIcon(15) + "宝石", GemsLine(piece, myself)};
}

int GetGemsDisplayCount(const LookItem& piece, bool myself) {
    if (!piece.slotUnlock) return myself;
    return static_cast<int>(Places(piece, myself).size());
}
