#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Numbers that follow from a seed, the same on every peer: Knuth's subtractive generator. Changing
// one bit of what it gives changes every run of rooms and every offer.
class SeededRandom {
public:
    explicit SeededRandom(std::int32_t seed);

    std::int32_t Next();                    // 0 to 2147483646
    std::int32_t Next(std::int32_t below);  // 0 to below - 1

private:
    std::array<std::int32_t, 56> table{};  // the first stays unused
    int first = 0, second = 21;
};

// The numbers 1 to `max`, shuffled.
std::vector<std::int32_t> GenerateRandomSequence(std::int32_t seed, int max);

void Shuffle(std::span<std::int32_t> list, std::int32_t seed);
