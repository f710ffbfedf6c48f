#include "game/store/UnseenItems.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/records/Json.h"
#include "game/data/GPlayerPrefs.h"

namespace {

// The fields of an item that the player sees.
struct StoredItem {
    std::int32_t id = 0, count = 0, quality = 0, star = 0, moon = 0;
    ItemType typeItem{};
    GemType typeGem{};
    RECORD(StoredItem, id, count, quality, star, moon, typeItem, typeGem)
};

}  // namespace

static GPlayerPrefs::Value<std::string> UnseenItemsPref(const App& app) {
    return {app.Get<GPlayerPrefs>(), ":UnseenPieces"};
}

static std::vector<StoredItem> Load(const App& app) {
    return records::TryFromJson<std::vector<StoredItem>>(UnseenItemsPref(app).Get())
        .value_or(std::vector<StoredItem>());
}

static void Store(const App& app, const std::vector<StoredItem>& pieces) {
    UnseenItemsPref(app).Set(pieces.empty() ? "" : records::ToJson(pieces));
}

std::vector<LookItem> LoadUnseenItems(const App& app) {
    std::vector<LookItem> pieces;
    for (const StoredItem& piece : Load(app))
        pieces.push_back({.id = piece.id,
                          .count = piece.count,
                          .typeItem = piece.typeItem,
                          .quality = piece.quality,
                          .star = piece.star,
                          .moon = piece.moon,
                          .typeGem = piece.typeGem});
    return pieces;
}

void AddUnseenItems(const App& app, const std::vector<LookItem>& pieces) {
    std::vector<StoredItem> unseen = Load(app);
    for (const LookItem& piece : pieces)
        unseen.push_back({piece.id, piece.count, piece.quality, piece.star, piece.moon,
                          piece.typeItem, piece.typeGem});
    Store(app, unseen);
}

void RemoveSeenItems(const App& app, std::size_t pieces) {
    std::vector<StoredItem> unseen = Load(app);
    unseen.erase(unseen.begin(), unseen.begin() + std::min(pieces, unseen.size()));
    Store(app, unseen);
}
