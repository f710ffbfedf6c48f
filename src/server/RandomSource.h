#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <random>

// A random number generator. Without a seed it uses the system's secure generator, so that players
// cannot predict the results. With a seed it always produces the same numbers.
class RandomSource {
public:
    using result_type = std::uint32_t;

    RandomSource() = default;
    explicit RandomSource(result_type seed) : seededEngine(seed) {}

    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return std::numeric_limits<result_type>::max(); }
    result_type operator()() {
        return seededEngine ? static_cast<result_type>((*seededEngine)()) : GetSystemRandom();
    }

private:
    static result_type GetSystemRandom();

    std::optional<std::mt19937> seededEngine;
};

int RandomBelow(int limit, RandomSource& random);  // returns a number from 0 to limit - 1
