#include "server/RateLimiter.h"

#include <algorithm>

bool RateLimiter::IsWithinLimit(std::int64_t player, std::int64_t now, int cost) const {
    const auto entry = limitReachedUntilByPlayer.find(player);
    const std::int64_t start =
        entry == limitReachedUntilByPlayer.end() ? now : std::max(entry->second, now);
    return start + cost <= now + maxBurst;
}

bool RateLimiter::TryConsumeLimit(std::int64_t player, std::int64_t now, int cost) {
    constexpr std::size_t cleanupThreshold = 10'000;
    if (!IsWithinLimit(player, now, cost)) return false;
    if (limitReachedUntilByPlayer.size() > cleanupThreshold)
        std::erase_if(limitReachedUntilByPlayer,
                      [=](const auto& entry) { return entry.second <= now; });
    std::int64_t& until = limitReachedUntilByPlayer[player];
    until = std::max(until, now) + cost;
    return true;
}
