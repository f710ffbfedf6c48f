#include "game/equipment/Inventory.h"

#include <algorithm>
#include <tuple>

#include "game/data/Gems.h"
#include "game/data/Loadouts.h"

std::vector<LookItem> SortPieces(const Tables& tables, std::vector<LookItem> pieces,
                                 PieceOrder order) {
    for (LookItem& piece : pieces)
        if (const LookMeta* row = tables.GetLook(piece.id, piece.typeItem)) piece.set = row->set;
    std::ranges::stable_sort(pieces, {}, [order](const LookItem& piece) {
        const int type = piece.typeItem == ItemType::WEAPON ? -1 : int(piece.typeItem);
        return order == PieceOrder::ByPosition ? std::tuple(type, -piece.set)
                                               : std::tuple(-piece.set, int(piece.typeItem));
    });
    return pieces;
}

std::vector<LookItem> GetUnusedGems(const Tables& tables, const std::vector<GemItem>& gems,
                                    int scheme, int minCount) {
    std::vector<LookItem> free;
    for (const GemItem& gem : gems)
        if (GetCountByScheme(gem, scheme) >= minCount)
            if (auto item = ToLookItem(tables, gem)) free.push_back(std::move(*item));
    std::ranges::stable_sort(
        free, {}, [](const LookItem& gem) { return std::pair(-gem.quality, gem.typeGem); });
    return free;
}
