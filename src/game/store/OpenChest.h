#pragma once
#include "engine/core/App.h"
#include "game/data/LookItem.h"

enum class GachaType { NONE = -1, STARCHEST, MOONCHEST, PROMO, DAILYGIFT, GEM, PACK, GUILD_DAILY };

struct ChestToOpen {
    GachaType type{};
    // Which chest of this type. For daily gifts, this is a DailyGift; for GachaType::PROMO, the id
    // of the offer. For GachaType::MOONCHEST, 0 opens one chest, and any other number ten.
    int index = 0;
    bool allOpen = false;  // only for chests won in battles: opens all of them
    int guildId = 0;       // the guild that gives the chest; 0: none
};

// The items or gems from opened chests. The three lists contain the same items in the same order,
// but with different numbers of copies.
struct GachaResult {
    std::vector<LookItem> listDelta;  // copies that were in the chests
    std::vector<LookItem> fromItems;  // copies that the player had before getting the item
    std::vector<LookItem> toItems;    // copies that the player had after getting the item
};

// Opens a chest or a gift, or buys an offer. If it fails, the player sees the reason.
Task<std::optional<GachaResult>> OpenChest(App& app, ChestToOpen chest);
