#include "game/battle/treasures/TreasureSeasonRank.h"

#include "game/battle/run/SeededRandom.h"

// Without those that need a companion, or people to give them.
std::vector<TreasureTag> TreasureSeasonRank(std::int32_t seed) {
    static constexpr int families = 19;
    std::vector<TreasureTag> order;
    for (const std::int32_t number : GenerateRandomSequence(seed, families))
        order.push_back(static_cast<TreasureTag>(number));
    std::erase(order, TreasureTag::FISHMAN);
    std::erase(order, TreasureTag::NPC);
    return order;
}
