#include "server/Offers.h"

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/records/Json.h"
#include "game/data/GameDay.h"
#include "game/data/Quality.h"
#include "game/store/Prices.h"
#include "server/LootTable.h"
#include "server/RandomSource.h"

std::vector<StructPromo> GetStoreOffersOfDay(std::int32_t player, std::int64_t day,
                                             const LootTable& lootTable) {
    constexpr int qualities[] = {Quality::Epic, Quality::Epic, Quality::Legendary};
    const auto dayNumber = static_cast<std::int32_t>(day / secondsPerDay);
    RandomSource random(static_cast<std::uint32_t>(player) * 65537 + dayNumber);
    std::vector<StructPromo> offers;
    while (offers.size() < std::size(qualities)) {
        const auto index = static_cast<std::int32_t>(offers.size());
        const LootTable::Item& item = lootTable.PickRandomItem(qualities[index], random);
        const bool isDuplicate = std::ranges::any_of(offers, [&](const StructPromo& offer) {
            return offer.itemId == item.id && offer.type == item.type;
        });
        if (isDuplicate ||
            (qualities[index] == Quality::Legendary && item.type == ItemType::WEAPON))
            continue;
        offers.push_back({.itemId = item.id,
                          .type = item.type,
                          .price = StoreCost(index, TypeStore::PROMO),
                          .idReceipt = dayNumber * 10 + index});
    }
    return offers;
}

PromotionActivity LoadFestival() {
    return records::FromJson<PromotionActivity>(
        GetFileContent(ResourceFolder() / "Json" / "Festival.json"));
}
