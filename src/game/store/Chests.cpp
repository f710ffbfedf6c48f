#include "game/store/Chests.h"

#include <algorithm>

#include "game/store/Prices.h"

int EpicPercent(int playerLevel) {
    if (playerLevel >= 30) return 5;
    return std::min(playerLevel / 5, 4);
}

MoonChestPrice GetMoonChestPrice(bool isOneTime, int ticketsHeld) {
    constexpr int ten = 10, perTicket = 50;
    if (isOneTime)
        return ticketsHeld > 0 ? MoonChestPrice{0, 1}
                               : MoonChestPrice{StoreCost(0, TypeStore::MOONDREAM), 0};
    const int tickets = std::clamp(ticketsHeld, 0, ten);
    return {StoreCost(3, TypeStore::MOONDREAM) - perTicket * tickets, tickets};
}

int ChestsForWins(int wins, bool allOpen) {
    const int chests = wins / winsForChest;
    return allOpen ? chests : std::min(chests, 1);
}
