#pragma once
#include <cmath>
#include <cstdint>
#include <limits>

// How the rules make whole numbers of amounts: to the nearest one, halves to the even one. What no
// whole number can hold becomes the largest or smallest.
inline std::int32_t Rounded(double amount) {
    if (std::isnan(amount)) return 0;
    constexpr double most = std::numeric_limits<std::int32_t>::max();
    constexpr double least = std::numeric_limits<std::int32_t>::min();
    return static_cast<std::int32_t>(std::fmin(std::fmax(std::nearbyint(amount), least), most));
}

inline double Rounded(double amount, int decimals) {
    const double unit = std::pow(10, decimals);
    return std::nearbyint(amount * unit) / unit;
}
