#pragma once
#include <cstdint>
#include <unordered_map>

// How much each player may change, or each phone say: for minutes as fast as fingers go, and for
// ever once a second. So nobody floods a chat, a list or the disk, and whoever plays notices
// nothing.
class Allowance {
public:
    // False when the player has to wait. `cost` counts in changes, `now` in seconds.
    bool Covers(std::int32_t player, std::int64_t now, int cost = 1) const;
    bool Spend(std::int32_t player, std::int64_t now, int cost = 1);

private:
    std::unordered_map<std::int32_t, std::int64_t> paidUntil;  // by player; kept while ahead of now
};
