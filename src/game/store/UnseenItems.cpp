#include "game/store/UnseenItems.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/records/Json.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/ItemType.h"
#include "game/data/LookItem.h"

namespace {

struct UnseenChestItem {
    std::int32_t id = 0, count = 0, quality = 0;
    // Dust that the player got for another copy of an item that already has its highest level.
    std::int32_t star = 0;
    std::int32_t moon = 0;
    ItemType typeItem{};
    GemType typeGem{};
    RECORD(UnseenChestItem, id, count, quality, star, moon, typeItem, typeGem)
};

}  // namespace

static GPlayerPrefs::Value<std::string> UnseenItemsPref(const App& app) {
    return {app.Get<GPlayerPrefs>(), ":UnseenPieces"};
}

static std::vector<UnseenChestItem> Load(const App& app) {
    return records::TryFromJson<std::vector<UnseenChestItem>>(UnseenItemsPref(app).Get())
        .value_or(std::vector<UnseenChestItem>());
}

static void SaveUnseenItems(const App& app, const std::vector<UnseenChestItem>& items) {
    UnseenItemsPref(app).Set(items.empty() ? "" : records::ToJson(items));
}

std::vector<LookItem> LoadUnseenItems(const App& app) {
    std::vector<LookItem> items;
    for (const UnseenChestItem& item : Load(app))
        items.push_back({.id = item.id,
                         .count = item.count,
                         .typeItem = item.typeItem,
                         .quality = item.quality,
                         .star = item.star,
                         .moon = item.moon,
                         .typeGem = item.typeGem});
    return items;
}

void AddUnseenItems(const App& app, const std::vector<LookItem>& items) {
    std::vector<UnseenChestItem> storedItems = Load(app);
    for (const LookItem& item : items)
        storedItems.push_back(
            {item.id, item.count, item.quality, item.star, item.moon, item.typeItem, item.typeGem});
    SaveUnseenItems(app, storedItems);
}

void RemoveSeenItems(const App& app, std::size_t count) {
    std::vector<UnseenChestItem> storedItems = Load(app);
    storedItems.erase(storedItems.begin(),
                      storedItems.begin() + std::min(count, storedItems.size()));
    SaveUnseenItems(app, storedItems);
}
