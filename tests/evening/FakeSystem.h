#pragma once
#include <limits>
#include <random>

// Replaces the system's clock and its random numbers in this program. A test with the same seed
// therefore always takes the same course, however fast the machine is.
struct FakeSystem {
    explicit FakeSystem(int seed);  // resets the clock and the random numbers
    static inline double now = 0;   // Unix seconds, for clients and the game server
    static constexpr double never = std::numeric_limits<double>::infinity();
    static inline std::mt19937_64 random;
};

inline int RandomInt(int end) { return int(FakeSystem::random() % end); }  // from 0 to end - 1
