#pragma once
#include <cmath>
#include <cstdint>
#include <limits>

// Rounds to the nearest integer (that is, to 0 decimals), as the game rules require. Halves are
// rounded to the even neighbour, so 2.5 becomes 2. Amounts outside the range of an int32 become its
// largest or smallest value.
inline std::int32_t RoundToDecimals(double amount) {
    if (std::isnan(amount)) return 0;
    constexpr double max = std::numeric_limits<std::int32_t>::max();
    constexpr double min = std::numeric_limits<std::int32_t>::min();
    return static_cast<std::int32_t>(std::fmin(std::fmax(std::nearbyint(amount), min), max));
}

inline double RoundToDecimals(double amount, int decimals) {
    const double unit = std::pow(10, decimals);
    return std::nearbyint(amount * unit) / unit;
}
