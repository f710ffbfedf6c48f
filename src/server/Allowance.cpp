#include "server/Allowance.h"

#include <algorithm>

bool Allowance::Spend(std::int32_t player, std::int64_t now, int cost) {
    constexpr int atOnce = 240;
    constexpr std::size_t many = 10'000;
    if (paidUntil.size() > many)
        std::erase_if(paidUntil, [=](const auto& entry) { return entry.second <= now; });
    std::int64_t& until = paidUntil[player];
    const std::int64_t next = std::max(until, now) + cost;
    if (next > now + atOnce) return false;
    until = next;
    return true;
}
