#pragma once
#include "game/account/Account.h"
#include "game/data/StructUser.h"

enum class GachaType { NONE = -1, STARCHEST, MOONCHEST, PROMO, DAILYGIFT, GEM, PACK, GUILD_DAILY };

struct ChestToOpen {
    GachaType type{};
    int index = 0;  // for GachaType::PROMO, the offer's idReceipt
    bool allOpen = false;
    int guildId = 0;
};

// The items or gems that came out of chests: what was drawn (`listDelta`), and the player's total
// before and after each one.
struct GachaResult {
    std::vector<LookItem> listDelta, fromItems, toItems;
};

// Opens a chest, a gift or a gem chest. If it fails, the player sees the reason.
Task<std::optional<GachaResult>> OpenChest(App& app, ChestToOpen chest);
