#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Random numbers that depend only on the seed and are the same on every peer (Knuth's subtractive
// generator).
class SeededRandom {
public:
    explicit SeededRandom(std::int32_t seed);

    std::int32_t Next();                    // 0 to 2147483646
    std::int32_t Next(std::int32_t limit);  // 0 to limit - 1

private:
    std::array<std::int32_t, 56> randomTable{};  // the first element is unused
    int firstIndex = 0, secondIndex = 21;        // current positions in `randomTable`
};

// Returns the numbers 1 to `max` in random order.
std::vector<std::int32_t> GenerateRandomSequence(std::int32_t seed, int max);

void Shuffle(std::span<std::int32_t> list, std::int32_t seed);
