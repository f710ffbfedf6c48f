#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <random>

// Draws for whatever players could gain by foretelling: without a seed, from the system. With one,
// everything comes again in the same order, as some things must.
class Chance {
public:
    using result_type = std::uint32_t;

    Chance() = default;
    explicit Chance(result_type seed) : repeated(seed) {}

    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return std::numeric_limits<result_type>::max(); }
    result_type operator()() {
        return repeated ? static_cast<result_type>((*repeated)()) : FromSystem();
    }

private:
    static result_type FromSystem();

    std::optional<std::mt19937> repeated;
};

int Below(int end, Chance& chance);  // 0 to end - 1
