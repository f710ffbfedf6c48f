#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>

// Adds to dust, pieces and the like, or takes away. Whoever has as much as the number can hold
// keeps that much.
constexpr void AddClamped(std::int32_t& held, std::int64_t gained) {
    constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
    held = static_cast<std::int32_t>(std::min(held + std::min(gained, most), most));
}
