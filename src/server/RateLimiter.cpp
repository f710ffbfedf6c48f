#include "server/RateLimiter.h"

#include <algorithm>

bool RateLimiter::CanSpend(std::int32_t player, std::int64_t now, int cost) const {
    constexpr int maxBurst = 240;
    const auto entry = limitUsedUpUntil.find(player);
    const std::int64_t start = entry == limitUsedUpUntil.end() ? now : std::max(entry->second, now);
    return start + cost <= now + maxBurst;
}

bool RateLimiter::TrySpend(std::int32_t player, std::int64_t now, int cost) {
    constexpr std::size_t cleanupThreshold = 10'000;
    if (!CanSpend(player, now, cost)) return false;
    if (limitUsedUpUntil.size() > cleanupThreshold)
        std::erase_if(limitUsedUpUntil, [=](const auto& entry) { return entry.second <= now; });
    std::int64_t& until = limitUsedUpUntil[player];
    until = std::max(until, now) + cost;
    return true;
}
