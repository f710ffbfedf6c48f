#include "server/Offers.h"

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/records/Json.h"
#include "game/data/GameDay.h"
#include "game/data/Quality.h"
#include "game/store/Prices.h"
#include "server/ChestDraw.h"

std::vector<StructPromo> OffersOfDay(std::int32_t player, std::int64_t day,
                                     const LootTable& pieces) {
    constexpr int qualities[] = {Quality::Epic, Quality::Epic, Quality::Legendary};
    const auto number = static_cast<std::int32_t>(day / secondsADay);
    RandomSource chance(static_cast<std::uint32_t>(player) * 65537 + number);
    std::vector<StructPromo> offers;
    while (offers.size() < std::size(qualities)) {
        const auto index = static_cast<std::int32_t>(offers.size());
        const LootTable::Piece& piece = pieces.Pick(qualities[index], chance);
        const bool isTwice = std::ranges::any_of(offers, [&](const StructPromo& offer) {
            return offer.itemId == piece.id && offer.type == piece.type;
        });
        // Legendary weapons are never on offer.
        if (isTwice || (qualities[index] == Quality::Legendary && piece.type == ItemType::WEAPON))
            continue;
        offers.push_back({.itemId = piece.id,
                          .type = piece.type,
                          .price = StoreCost(index, TypeStore::PROMO),
                          .idReceipt = number * 10 + index});
    }
    return offers;
}

PromotionActivity CurrentFestival() {
    return records::FromJson<PromotionActivity>(
        GetFileContent(ResourceFolder() / "Json" / "Festival.json"));
}
