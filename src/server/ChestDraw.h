#pragma once

#include <array>

#include "game/data/StoreDex.h"
#include "server/LootTable.h"
#include "server/PlayerRecords.h"

class GameServer;

// Chooses the random items that a player gets from chests, but does not change the player's
// account. Items are sorted by quality, so that players see the best one last.
class ChestDraw {
public:
    ChestDraw(GameServer& server, const PlayerRecord& player)
        : server(server),
          player(player),
          result{.legendCount = player.me.dream.legendCount,
                 .wishCount = player.me.dream.wishCount} {}

    void OpenStarChest(int itemCount);
    void OpenMoonChest();
    // adds an item that does not come from a chest
    void AddItem(const LootTable::Item& newItem);

    // Adds the drawn items to the result and returns it.
    const StoreDex& FinishChestDraw();

private:
    GameServer& server;
    const PlayerRecord& player;
    std::vector<LootTable::Item> drawnItems;
    StoreDex result;
};
