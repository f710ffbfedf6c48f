#pragma once
#include <array>

#include "game/data/StoreDex.h"
#include "game/data/Tables.h"
#include "server/PlayerRecords.h"
#include "server/RandomSource.h"

// The equipment that chests can contain, grouped by quality.
class LootTable {
public:
    struct Item {
        std::int32_t id = 0;
        ItemType type{};
        std::int32_t quality = 0;      // from 1 (plain) to 4 (legendary)
        std::int32_t unlockLevel = 1;  // player level from which star chests can contain this item
    };
    explicit LootTable(const Tables& tables);

    const Item& PickRandomItem(int quality, RandomSource& random) const;
    const Item& PickItemForStarChest(int quality, int playerLevel, RandomSource& random) const;

private:
    std::array<std::vector<Item>, 5> itemsByQuality;
};

class GameServer;

// Chooses the random items that a player gets from chests, but does not change the player's
// account. Items are sorted by quality, so that players see the best one last. Copies of an item
// that already has its highest level are refunded in dust.
class ChestDraw {
public:
    ChestDraw(GameServer& server, const PlayerRecord& player)
        : server(server),
          player(player),
          result{.legendCount = player.me.dream.legendCount,
                 .wishCount = player.me.dream.wishCount} {}

    void OpenStarChest(int itemCount);
    void OpenMoonChest();
    // adds an item to the result; FinishChestDraw calls this for items from chests
    void AddItem(const LootTable::Item& newItem);

    // Adds the drawn items to the result and returns it.
    const StoreDex& FinishChestDraw();

private:
    GameServer& server;
    const PlayerRecord& player;
    std::vector<LootTable::Item> drawnItems;
    StoreDex result;
};
