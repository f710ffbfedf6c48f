#pragma once
#include <cstdint>
#include <span>
#include <string_view>

// A product that players buy for real money.
struct IapProduct {
    std::int32_t id;
    const char* title;
    std::int32_t amount;    // price in fen
    const char* productId;  // name of the product in reports and receipts
    // The game server's ID for a pack. 0 for moon dust, 1 for the season card, which is not a pack.
    std::int32_t packId;
};

std::span<const IapProduct> IapList();

// These functions return null if there is no such product.
const IapProduct* GetIapProductById(std::int32_t id);
const IapProduct* GetIapProductByProductId(std::string_view productId);
const IapProduct* GetMoonDustIapProductByIndex(std::int32_t index);
const IapProduct* GetIapProductByPackId(std::int32_t packId);

constexpr std::int32_t idSeasonCard = 7;

// Identifies a product in requests of the mini game, the edition that runs inside another app. It
// replaces the product's ID there.
struct MiniGameProduct {
    std::int32_t type = 0;  // kind of product, such as moon dust or a pack
    // For moon dust, the index of the offer, from 0. For a pack, its ID, see Pack. For the season
    // card, 0.
    std::int32_t index = 0;
};
MiniGameProduct ToMiniGameProduct(const IapProduct& product);
const IapProduct* FindMiniGameProduct(const MiniGameProduct& miniProduct);

enum Pack : std::int32_t {  // the game server's IDs for packs
    PackNewPlayer = 3,
    PackOldPlayer = 4,
    PackLevelReward = 10,
    PackSeasonRankReward = 11,
    PackPromotionActivity = 12,
    PackGuildMonthlyCard = 13,
};
constexpr int newPlayerPackTickets = 5, oldPlayerPackTickets = 10;
constexpr int seasonCardMoon = 680;
constexpr int guildCardMoon = 980, guildCardContribution = 200;
