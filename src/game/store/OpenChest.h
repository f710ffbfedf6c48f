#pragma once
#include "game/account/Account.h"
#include "game/data/StructUser.h"

enum class GachaType { NONE = -1, STARCHEST, MOONCHEST, PROMO, DAILYGIFT, GEM, PACK, GUILD_DAILY };

struct ChestToOpen {
    GachaType type{};
    int index = 0;  // of an offer, its receipt
    bool allOpen = false;
    int guildId = 0;
};

// What came out of chests, and each piece or gem as it was held before and is now.
struct GachaResult {
    std::vector<LookItem> listDelta, fromItems, toItems;
};

// Opens a chest, a gift or a gem case, or tells the player why not.
Task<std::optional<GachaResult>> OpenChest(App& app, ChestToOpen chest);
