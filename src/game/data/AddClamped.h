#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>

// Adds a change, which may be negative, to an amount such as star dust. If the sum does not fit
// into the number, the amount becomes the largest possible one.
constexpr void AddClamped(std::int32_t& held, std::int64_t gained) {
    constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
    held = static_cast<std::int32_t>(std::min(held + std::min(gained, most), most));
}
