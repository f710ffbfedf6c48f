#include "game/data/Gems.h"

#include <algorithm>

#include "game/data/EquipmentRows.h"
#include "game/data/Loadouts.h"
#include "game/data/RichText.h"
#include "game/data/StructItem.h"
#include "game/data/Tables.h"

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
                     .unusedGemCount = GetCountByScheme(gem, itemScheme),
                     .quality = row->quality,
                     .attributes = AttrsWrapper(*row).GetAttrSpanDesc(tables)};
}

// Returns the gem ids in the gem slots that are shown; 0 is an empty slot. Empty slots are shown
// only to the item's owner (`myself`).
static std::vector<std::int32_t> GetVisibleGemSlots(const LookItem& item, bool myself) {
    std::vector<std::int32_t> gems = item.attachGems;
    if (myself) {
        gems.resize(std::max<std::size_t>(gems.size(), item.quality * 2));
    } else {
        std::erase_if(gems, [](std::int32_t gem) { return gem < 1; });
    }
    return gems;
}

static std::string FormatGemSlots(const LookItem& item, bool myself) {
    if (!item.slotUnlock) return AttributeLink(CommandUnlock, TextIcon::LockedGemSlot);
    const std::vector<std::int32_t> gems = GetVisibleGemSlots(item, myself);
    const std::size_t lineBreak = gems.size() >= 7 ? 3 : gems.size() >= 5 ? 2 : gems.size();
    std::string line;
    for (std::size_t i = 0; i < gems.size(); ++i) {
        const std::string gemAndSlot =
            std::to_string(gems[i]) + "," + CommandGemIdx + std::to_string(i);
        line += gems[i] < 1 ? " " + AttributeLink(CommandAddGem, TextIcon::EmptyGemSlot)
                            : " " + AttributeLink(CommandGemID + gemAndSlot,
                                                  TextIcon::FirstGem - 1 + gems[i]);
        if (i == lineBreak) line += "\n";
    }
    return line;
}

AttrsWrapper::TextColumns GetGemSpanDesc(const LookItem& item, bool myself) {
    const bool isShown = myself || (item.slotUnlock && !GetVisibleGemSlots(item, false).empty());
    if (!isShown) return {};
    return {AttributeIcon(TextIcon::GemSlots) + "宝石", FormatGemSlots(item, myself)};
}

int GetGemsDisplayCount(const LookItem& item, bool myself) {
    if (!item.slotUnlock) return myself;
    return static_cast<int>(GetVisibleGemSlots(item, myself).size());
}
