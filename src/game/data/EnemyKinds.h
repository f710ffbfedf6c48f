#pragma once
#include <algorithm>

constexpr int miniFox = 114;     // follows the fox that brings it
constexpr int shieldBear = 127;  // behind its shield but for its blows
constexpr int playerBoss = 141;  // fights with a player's equipment

// The enemies that have a room to themselves.
inline bool IsBoss(int enemyId) {
    static constexpr int bosses[] = {104, 105, 115, 116, 117, 118, 119, 122,       124,
                                     125, 135, 136, 137, 138, 139, 140, playerBoss};
    return std::ranges::binary_search(bosses, enemyId);
}
