#pragma once
#include "game/account/Account.h"
#include "game/data/StructUser.h"

enum class GachaType { NONE = -1, STARCHEST, MOONCHEST, PROMO, DAILYGIFT, GEM, PACK, GUILD_DAILY };

struct ChestToOpen {
    GachaType type{};
    int index = 0;         // which chest of this type; for GachaType::PROMO, the offer's idReceipt
    bool allOpen = false;  // opens all chests of this kind that the player has
    int guildId = 0;       // the guild that gives the chest; 0: none
};

// The items or gems that came out of chests. All three lists have the same length and order.
struct GachaResult {
    std::vector<LookItem> listDelta;  // what came out, with the number of copies
    std::vector<LookItem> fromItems;  // the player's copies of this item before
    std::vector<LookItem> toItems;    // the player's copies of this item afterwards
};

// Opens a chest, a gift or a gem chest. If it fails, the player sees the reason.
Task<std::optional<GachaResult>> OpenChest(App& app, ChestToOpen chest);
