#pragma once
#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "engine/records/Record.h"

// Functions to judge the game's balance: they play many battles and summarise the results.

// Plays `count` battles on all cores, one at a time on each. `play` gets a different seed each
// time.
template <class Play>
auto SimulateBattlesInParallel(int count, Play play) {
    std::vector<decltype(play(1u))> results(static_cast<std::size_t>(count));
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        for (std::size_t i; (i = next++) < results.size();)
            results[i] = play(static_cast<std::uint32_t>(i + 1));
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back(work);
    workers.clear();
    return results;
}

struct Percentiles {
    double median = 0;
    double least = 0;  // 10 % of the values are below this one
    double most = 0;   // 10 % of the values are above this one
    RECORD(Percentiles, median, least, most)
};

Percentiles ComputePercentiles(std::vector<double> values);
std::string FormatPercentiles(const Percentiles& percentiles);

// Reads a number above 0. Throws ContentError if the text is anything else.
int ParsePositiveNumber(const std::string& text);
