#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>

// Adds a change, which may be negative, to an amount such as star dust. If the sum is too large for
// the number, the amount becomes the largest possible one.
constexpr void AddClamped(std::int32_t& amount, std::int64_t change) {
    constexpr std::int64_t maxAmount = std::numeric_limits<std::int32_t>::max();
    amount = static_cast<std::int32_t>(std::min(amount + std::min(change, maxAmount), maxAmount));
}
